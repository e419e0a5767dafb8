/*
 * Tests the PICS importer through its component calls. SetUp writes a file of three gray pictures,
 * which most tests import as it is or after some choices, to look then at the size, codec,
 * duration and pixels of the track. The movie counts 600 units a second, so at the usual 12 frames
 * a second each picture lasts 50 and the three last 150.
 */
#include "dialogs/dialog_testing.h"
#include "formats/import_testing.h"
#include "formats/pics/pics_testing.h"
#include "host/atom_containers.h"
#include "host/settings_calls.h"

namespace {

class PicsImport : public ImportTest {
 protected:
  PicsImport() : ImportTest('PICS') {}
  void SetUp() override {
    ImportTest::SetUp();
    // The first frame is the stage, 32 by 16 with its corner at (100, 50). Seen from that corner
    // the white square lies at (16, 8) and the lighter gray one at (0, 0), both 8 by 8.
    WritePicsFile(file_, NewGrayPicture(RectAt(100, 50, 32, 16), 0),
                  NewGrayPicture(RectAt(116, 58, 8, 8), 255),
                  NewGrayPicture(RectAt(100, 50, 8, 8), 132));
  }

  std::pair<i32, i32> TrackSize() const {
    Fixed width = 0, height = 0;
    HostTrackGetDimensions(outcome_.track, &width, &height);
    return {width >> 16, height >> 16};
  }
  ImageFormatDesc Description() const {
    // The description is returned as a copy, since the temporary handle is gone after this
    // statement.
    return DescriptionOf(NewHandle(SampleDescriptionOf(outcome_.track)).Get());
  }
  int GrayAt(i32 time, int x, int y) const {
    // Three bytes a pixel, of which the first will do for gray. In a width of 32 the pixel (16, 8)
    // begins at 3 * (8 * 32 + 16) = 816.
    return PixelsShownAt(movie_.get(), time).at(3 * (y * TrackSize().first + x));
  }
};

TEST_F(PicsImport, PicturesAreDrawnOverOneAnother) {
  // An import opens a resource file and draws offscreen; the client must find its own file and
  // port current afterwards.
  const ResFile resources = HostCurrentResourceFile();
  const Port port = HostPortGetCurrent();
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(HostCurrentResourceFile(), resources);
  EXPECT_EQ(HostPortGetCurrent(), port);

  EXPECT_EQ(outcome_.flags, kImportAddedTrack);
  EXPECT_EQ(outcome_.addedDuration, 150);
  EXPECT_EQ(TrackSize(), std::pair(32, 16));
  EXPECT_EQ(Description().codecType, 'rpza');
  EXPECT_EQ(GrayAt(0, 16, 8), 0);
  // The third picture covers this corner, but not before 100.
  EXPECT_EQ(GrayAt(50, 0, 0), 0);
  // By now all three lie over one another. White covers 16 to 23 across and 8 to 15 down, so 24 is
  // just outside; gray reaches to 7 both ways. Compression may shift a level a little.
  for (const auto [x, y, level] : {std::array{16, 8, 255}, {23, 15, 255}, {24, 8, 0}, {7, 7, 132}})
    EXPECT_NEAR(GrayAt(100, x, y), level, 8) << x << ", " << y;
}

TEST_F(PicsImport, ThePicturesAreScaledToTheChosenSize) {
  CallMovieImporterSetDimensions(Importer(), 64 << 16, 32 << 16);
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(TrackSize(), std::pair(64, 32));
  // Everything is doubled: the white square now covers 32 to 47 across and 16 to 31 down, so 48 is
  // the first column beyond it.
  EXPECT_NEAR(GrayAt(50, 47, 31), 255, 8);
  EXPECT_EQ(GrayAt(50, 48, 31), 0);
}

TEST_F(PicsImport, AnEmptyFirstFrameGivesTheUsualSize) {
  // Ten zero bytes are just enough for a picture's head and give it an empty frame. The stage is
  // then 160 by 120, and the black picture fills its lower right quarter, from (80, 60) on.
  WritePicsFile(file_, NewHandle(std::vector<u8>(10)), NewGrayPicture(RectAt(80, 60, 80, 60), 0));
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(TrackSize(), std::pair(160, 120));
  EXPECT_NEAR(GrayAt(50, 79, 59), 255, 8);
  EXPECT_EQ(GrayAt(50, 80, 60), 0);
}

TEST_F(PicsImport, FewColoursNeedNoCompressorOfTheirOwn) {
  // Defaults made for a picture may name a compressor that the host has not got. SetDefaults then
  // takes those for no picture, and the import has to succeed either way.
  WritePicsFile(file_, NewGrayPicture(RectOfSize(8, 8), 255, 8));
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(GrayAt(0, 0, 0), 0) << "the last of the standard colours";
}

TEST_F(PicsImport, WhatTheUserChoosesOutlastsTheDefaults) {
  const auto ask = [&](const FileSpec* file, const std::string& steps) {
    Do(steps);
    // Neither true nor false, so the check below notices if the call leaves it unset.
    Bool8 cancelled = 7;
    const ComponentResult result =
        CallMovieImporterDoUserDialog(Importer(), file, nullptr, &cancelled);
    EXPECT_EQ(cancelled, result != kSuccess);
    return result;
  };
  CallMovieImporterSetSampleDuration(Importer(), 100, 600);
  // A cancelled dialog does not mark its settings as chosen, so the import starts again from the
  // defaults and the codec picked here is lost.
  EXPECT_EQ(ask(&spec_, R"("5=Motion JPEG A" 2)"), 1);
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(Description().codecType, 'rpza');

  std::vector<u8> withPicture;
  Do("5=Uncompressed wait=200");
  Look([&](Dialog dialog) { withPicture = PixelsOf(dialog); });
  EXPECT_EQ(ask(&spec_, "1"), kSuccess);
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(Description().codecType, 'raw ');
  // The 6 frames a second asked for at the start were applied before the dialog opened and are
  // still there: 3 * 100.
  EXPECT_EQ(outcome_.addedDuration, 300);

  // The picture has gone with its file.
  Do("wait=200");
  Look([&](Dialog dialog) { EXPECT_FALSE(PixelsOf(dialog) == withPicture); });
  EXPECT_EQ(ask(nullptr, "1"), kSuccess);
  // A file without pictures still gets its dialog, just with none to show.
  WritePicsFile(file_);
  EXPECT_EQ(ask(&spec_, "1"), kSuccess);
  std::filesystem::remove(file_);
  // The file is opened before any dialog, so no steps are needed.
  EXPECT_EQ(ask(&spec_, ""), kFileNotFound);
}

TEST_F(PicsImport, DurationAndDescriptionOutlastTheDefaults) {
  const OwnedHandle wanted = NewHandle(TestImageDescription('jpeg', 48, 32, 24));
  EXPECT_EQ(CallMovieImporterSetSampleDescription(Importer(), wanted.Get(), 'soun'),
            kUnsupportedType);
  ASSERT_EQ(CallMovieImporterSetSampleDescription(Importer(), wanted.Get(), 'vide'), kSuccess);
  // In a scale of 600: 6 frames a second last 100 each, 30 last 20, and 30,000 would last 0.02,
  // which becomes the least duration, 1. A scale of 0 names no rate, so the usual 12 give 50.
  for (const auto [duration, scale, each] :
       {std::array{100, 600, 100}, {3000, 90000, 20}, {1, 30000, 1}, {1, 0, 50}}) {
    ASSERT_EQ(CallMovieImporterSetSampleDuration(Importer(), duration, scale), kSuccess);
    ASSERT_EQ(Import(), kSuccess);
    EXPECT_EQ(outcome_.addedDuration, 3 * each);
  }
  EXPECT_EQ(Description().codecType, 'jpeg');
  // The size comes from the description, not from the stage of 32 by 16.
  EXPECT_EQ(TrackSize(), std::pair(48, 32));
}

TEST_F(PicsImport, ChoicesAreStoredAsTheNextImportUsesThem) {
  const auto stored = [&] {
    OwnedHandle atoms;
    EXPECT_EQ(CallMovieImporterGetSettings(Importer(), atoms.Out()), kSuccess);
    const std::span<const u8> bytes = HandleBytes(atoms.Get());
    return std::vector<u8>(bytes.begin(), bytes.end());
  };
  const OwnedHandle description = NewHandle(TestImageDescription('jpeg', 48, 32, 24));
  for (const bool describes : {false, true}) {
    // A new instance for each round, so that no choice of the round before is left.
    ASSERT_EQ(HostComponentOpenDefaultOut('eat ', subtype_, importer_.Out()), kSuccess);
    CallMovieImporterSetSampleDuration(Importer(), 20, 600);
    if (describes) CallMovieImporterSetSampleDescription(Importer(), description.Get(), 'vide');
    // Asked before the import, the importer has to complete the settings by itself; asked
    // afterwards, it should give those that the import has used. The bytes must be the same.
    const std::vector<u8> before = stored();
    ASSERT_EQ(Import(), kSuccess);
    EXPECT_EQ(outcome_.addedDuration, 3 * 20);
    EXPECT_TRUE(before == stored()) << describes;
  }
}

TEST_F(PicsImport, AContainerOfSettingsTakesThePlaceOfTheDefaults) {
  OwnedHandle atoms;
  ASSERT_EQ(CallMovieImporterGetSettings(Importer(), atoms.Out()), kSuccess);
  // The settings are edited in another compression component, so they can reach the importer only
  // through the container.
  const OwnedInstance editor(HostComponentOpenDefault('scdi', 'imag'));
  ASSERT_EQ(CallStdCompressionSetSettingsAtoms(editor.Get(), atoms.Get()), kSuccess);
  const settings::SptlRecord spatial{'jpeg', 0, 24, 512};
  settings::TprlRecord temporal{};
  // Read first, so that only the frame rate changes.
  ASSERT_EQ(CallStdCompressionGetInfo(editor.Get(), 'tprl', &temporal), kSuccess);
  temporal.frameRate = 15 << 16;
  CallStdCompressionSetInfo(editor.Get(), 'sptl', &spatial);
  CallStdCompressionSetInfo(editor.Get(), 'tprl', &temporal);
  ASSERT_EQ(CallStdCompressionGetSettingsAtoms(editor.Get(), atoms.Out()), kSuccess);

  EXPECT_EQ(CallMovieImporterSetSettings(Importer(), nullptr), kBadParameter);
  ASSERT_EQ(CallMovieImporterSetSettings(Importer(), atoms.Get()), kSuccess);
  ASSERT_EQ(Import(), kSuccess);
  // 15 frames a second last 40 units each, and there are three.
  EXPECT_EQ(outcome_.addedDuration, 120);
  EXPECT_EQ(Description().codecType, 'jpeg');
}

TEST_F(PicsImport, GoesIntoAVideoTrackThatIsNamed) {
  const Track sound = AddSoundTrack(movie_.get(), TestTone(10));
  const Track video = AddPictureTrack(movie_.get(), {32, 16, 2});
  // The two flags exclude each other, and a sound track cannot take pictures.
  EXPECT_EQ(Import(kImportIntoTarget | kImportIntoFreeSpan, 0, video), kBadParameter);
  EXPECT_EQ(Import(kImportIntoTarget, 0, sound), kNoTrack);
  ASSERT_EQ(Import(kImportIntoTarget, 24, video), kSuccess);
  EXPECT_EQ(outcome_.track, video);
  EXPECT_EQ(outcome_.flags, 0u);
  EXPECT_EQ(outcome_.addedDuration, 150);
  EXPECT_NEAR(GrayAt(24 + 50, 16, 8), 255, 8);
  // Right behind the 150 units of the animation, at 174, a picture of the track itself shows
  // again.
  EXPECT_EQ(PixelsShownAt(movie_.get(), 24 + 150), TestPicture(32, 16, 1));

  // The flag for a new track outweighs the named one, so there are now the sound, the old video
  // and a new track.
  ASSERT_EQ(Import(kImportIntoTarget | kImportIntoNewTrack, 0, video), kSuccess);
  EXPECT_EQ(TrackCount(), 3);
}

TEST_F(PicsImport, AnimationsOneAfterAnotherLieSideBySide) {
  const Track track = AddPictureTrack(movie_.get(), {32, 16, 1, 600});
  i32 time = 600;
  // They begin at 600, 750 and 900. A duration that counted more than the animation itself would
  // leave gaps between them.
  for (int animation = 0; animation < 3; ++animation, time += outcome_.addedDuration) {
    ASSERT_EQ(Import(kImportIntoTarget, time, track), kSuccess);
    EXPECT_EQ(outcome_.addedDuration, 150);
  }
  // This one gets a new track and begins at 300; 450 would be wrong.
  ASSERT_EQ(Import(0, 300), kSuccess);
  EXPECT_EQ(outcome_.addedDuration, 150) << "without the gap before it";
}

TEST_F(PicsImport, SamplesGoToTheFileThatIsNamed) {
  const std::filesystem::path samples = folder_ / "samples";
  ASSERT_EQ(CallMovieImporterSetMediaDataRef(Importer(), AliasOf(samples).Get()), kSuccess);
  ASSERT_EQ(Import(), kSuccess);
  std::size_t bytes = 0;
  for (const TestSamples& sample : SamplesOf(outcome_.track)) bytes += sample.bytes.size();
  // Equal sizes mean that the samples, and nothing else, went into the named file.
  EXPECT_EQ(std::filesystem::file_size(samples), bytes);
}

TEST_F(PicsImport, AddsNoTrackForWhatItCannotUse) {
  // Nine bytes are one too few for a picture's head. The first picture is good, so the failure
  // comes when the track already exists and has a sample.
  WritePicsFile(file_, NewGrayPicture(RectOfSize(8, 8), 0), NewHandle(std::vector<u8>(9)));
  EXPECT_EQ(Import(), kBadParameter);
  WritePicsFile(file_);
  EXPECT_EQ(Import(), kResourceMissing);
  // A hundred equal bytes make no resource file, which is another error than a resource file
  // without pictures.
  PutFile(std::vector<u8>(100, 1));
  EXPECT_EQ(Import(), kResourceFileMissing);
  EXPECT_EQ(TrackCount(), 0);
}

// A third, two thirds and the whole of 0x10000, one report after each picture.
TEST_F(PicsImport, TellsItsProgress) { ExpectProgressAndCancelling({0x5555, 0xAAAA, 0x10000}); }

TEST_F(PicsImport, LackOfMemoryLeavesNoTrack) { ExpectFailuresLeaveNoTrack(); }

}  // namespace
