/*
 * Drives the sound exporters through their component calls, with a tenth of a second of stereo
 * sound at 8000 as the movie. Most tests make a choice by description, property or atoms, export,
 * and compare format, rate and channels of the file with what the choice should have led to.
 * Refused choices are followed by an export as well, which shows that the earlier state still
 * holds. The last test uses SoundOutput directly.
 */
#include "codecs/audio/sound_resource.h"
#include "formats/sound/sound_export_testing.h"
#include "formats/sound/sound_output.h"
#include "host/length_prefixed.h"

namespace {

using namespace sndfile;

class SoundExporter : public SoundExportTest {
 protected:
  void SetUp() override {
    SoundExportTest::SetUp();
    movie_ = NewTestMovie();
    AddSoundTrack(movie_.get(), TestTone(800, 2, 8000), 2, 8000);
  }
  void TearDown() override {
    // The movie goes first, while what the base class has set up still stands.
    movie_.reset();
    SoundExportTest::TearDown();
  }

  std::tuple<int, int, int> WrittenFormat() {
    // Otherwise the file of an earlier export would still be there when the next one begins.
    std::filesystem::remove(file_);
    EXPECT_EQ(Export(movie_.get()), kSuccess);
    const audio::SoundFileContents file = FileContents();
    return {file.format, file.rate, file.channels};
  }

  OwnedMovie movie_;
};

TEST_F(SoundExporter, NamesItsFilesAndKeepsToItsDestination) {
  const OwnedHandle resource = NewHandle({});
  const FileSpec spec{};
  for (const auto& [fileType, extension, name] :
       {std::tuple<FourCC, FourCC, std::string_view>('AIFF', 'aif ', "AIFF"),
        {'WAVE', 'wav ', "WAVE"},
        {'ULAW', 'au  ', "Sun audio"},
        {'sfil', 'sfil', "Sound resource"},
        {'snd ', 0, ""}}) {
    Open(fileType);
    // Code and text begin with something other than zero, so that the 0 and the empty name of 'snd
    // ' must really have been written.
    FourCC code = 1;
    u8 text[kTextFieldSize] = {1};
    EXPECT_EQ(CallMovieExporterGetExtension(Exporter(), &code), kSuccess);
    EXPECT_EQ(CallMovieExporterGetTypeName(Exporter(), text), kSuccess);
    EXPECT_EQ(std::pair(code, TextOf(text)), std::pair(extension, name));
    EXPECT_EQ(CallMovieExporterToHandle(Exporter(), resource.Get(), movie_.get(), nullptr, 0, 9),
              fileType == 'snd ' ? kSuccess : kBadParameter);
  }
  // The exporter is still the one for 'snd ' from the last round, which writes to handles and
  // refuses a file.
  EXPECT_EQ(CallMovieExporterToFile(Exporter(), &spec, movie_.get(), nullptr, 0, 9), kBadParameter);
  // Both exporters keep to this: 'snd ' does not go to a file, and 'sfil' does not go to a handle.
  for (const FourCC exporter : {'spit', 'spt1'}) {
    Open('snd ', exporter);
    EXPECT_EQ(Export(movie_.get()), kBadParameter);
    Open('sfil', exporter);
    EXPECT_EQ(
        CallMovieExporterToDataRef(Exporter(), resource.Get(), 'hndl', movie_.get(), nullptr, 0, 9),
        kBadParameter);
  }
}

TEST_F(SoundExporter, KeepsItsProperties) {
  Movie movie = nullptr;
  u32 size = 0;
  ASSERT_EQ(Set('lmmv', movie_.get()), kSuccess);
  EXPECT_EQ(CallComponentGetProperty(Exporter(), 'spit', 'lmmv', sizeof movie, &movie, &size), 0);
  EXPECT_EQ(std::pair(movie, size), std::pair(movie_.get(), u32{sizeof movie}));
  // One byte is too little room for a pointer.
  EXPECT_EQ(CallComponentGetProperty(Exporter(), 'spit', 'lmmv', 1, &movie, &size), kBadValueSize);
  EXPECT_EQ(Set('ottr', u8{}), kBadValueSize);
  EXPECT_EQ(Set('pfsm', movie), kPropertyUnknown);

  int disposed = 0;
  const auto dispose = [](void* count) { ++*static_cast<int*>(count); };
  // The callback counts how often the record is disposed of, through the pointer in its first
  // field.
  const MovieExportRecord record{&disposed, {}, 1, nullptr, dispose};
  ASSERT_EQ(Set('regm', record), kSuccess);
  ASSERT_EQ(Export(movie_.get(), nullptr, 0, 30), kSuccess);
  // The record outlives the export, which a later one could need it for, and is disposed of once,
  // when the exporter closes.
  EXPECT_EQ(disposed, 0);
  exporter_.Reset();
  EXPECT_EQ(disposed, 1);
  // 30 units of movie time at 600 a second are a twentieth of a second, which makes 400 frames at
  // 8000.
  EXPECT_EQ(FileContents().frames, 400);
}

// Each row chooses a description and names what the file holds instead. In a WAVE file five
// channels become two and 64-bit floats become 32-bit integers; in a 'ULAW' file 'ima4' becomes
// mu-law.
TEST_F(SoundExporter, MakesADescriptionFitItsFile) {
  const struct {
    FourCC fileType, format;
    i16 bits, channels;
    int written;
  } kCases[] = {{'WAVE', 'in24', 24, 5, kWaveFile | kPcm24},
                {'WAVE', 'fl64', 64, 2, kWaveFile | kPcm32},
                {'ULAW', 'in24', 24, 2, kSunFile | kPcm16},
                {'ULAW', 'ima4', 16, 2, kSunFile | kMuLaw},
                {'AIFF', 'mp4a', 16, 2, kAiffFile | kPcm16}};
  for (const auto& c : kCases) {
    Open(c.fileType);
    ASSERT_EQ(Choose(c.format, c.bits, c.channels), kSuccess);
    EXPECT_EQ(WrittenFormat(), std::tuple(c.written, 8000, 2)) << &c - kCases;
    // The other rows end as PCM of 16 bits or more, which holds the 16-bit tone without loss.
    // Mu-law does not.
    if (c.written != (kSunFile | kMuLaw)) {
      EXPECT_EQ(LargestError(FileContents(), TestTone(800, 2, 8000)), 0) << &c - kCases;
    }
  }
}

// Mono mu-law is chosen first and has to survive a wrong media type, a null handle and an unknown
// format.
TEST_F(SoundExporter, ARefusedDescriptionChangesNothing) {
  ASSERT_EQ(Choose('ulaw', 16, 1), kSuccess);
  const OwnedHandle description = NewHandle(TestSoundDescription('twos', 2, 16, 8000));
  EXPECT_EQ(CallMovieExporterSetSampleDescription(Exporter(), description.Get(), 'vide'),
            kUnsupportedType);
  EXPECT_EQ(CallMovieExporterSetSampleDescription(Exporter(), nullptr, 'soun'), kSuccess);
  EXPECT_EQ(Choose('what'), kNoHandler);
  EXPECT_EQ(WrittenFormat(), std::tuple(kAiffFile | kMuLaw, 8000, 1));
}

// The settings component refuses this one, which is known as a format.
TEST_F(SoundExporter, ADescriptionThatTheAudioSettingsRefuseChangesNothing) {
  for (const bool hasChoice : {false, true}) {
    Open('AIFF');
    SwitchOn('hrau');
    if (hasChoice) {
      ASSERT_EQ(Choose('ulaw', 16, 1), kSuccess);
    }
    EXPECT_NE(Choose('QDM2', 16, 2, 6000), kSuccess);
    EXPECT_TRUE(SettingsAtoms());
    // With an earlier choice the file is still mono mu-law; without one it is what an AIFF file
    // gets by default, 16-bit stereo.
    EXPECT_EQ(WrittenFormat(), hasChoice ? std::tuple(kAiffFile | kMuLaw, 8000, 1)
                                         : std::tuple(kAiffFile | kPcm16, 8000, 2));
  }
}

TEST_F(SoundExporter, SettingsTravelInAContainer) {
  for (const bool audioSettings : {false, true}) {
    const auto open = [&] {
      Open('AIFF');
      // The switch belongs to the exporter, so each newly opened one needs it again.
      if (audioSettings) SwitchOn('hrau');
    };
    open();
    // Differs from the movie in format, rate and channels, so none of the three can come from the
    // movie later.
    ASSERT_EQ(Choose('alaw', 16, 1, 11025), kSuccess);
    const OwnedHandle atoms = SettingsAtoms();
    // A new exporter knows nothing of the choice, which leaves the atoms as its only source.
    open();
    ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
    EXPECT_EQ(WrittenFormat(), std::tuple(kAiffFile | kALaw, 11025, 1));
  }
}

TEST_F(SoundExporter, AudioSettingsKeepTheLimitsOfTheFileAfterAFailure) {
  SwitchOn('hrau');
  ASSERT_EQ(Choose('ima4'), kSuccess);
  // These atoms come from an AIFF exporter and name 'ima4', which a WAVE file does not get:
  // whatever the failing calls leave behind, the export below has to give 16-bit PCM.
  const OwnedHandle compressed = SettingsAtoms();
  Open('WAVE');
  SwitchOn('hrau');
  FailEachAllocation([&] {
    return static_cast<Status>(CallMovieExporterSetSettings(Exporter(), compressed.Get()));
  });
  EXPECT_EQ(WrittenFormat(), std::tuple(kWaveFile | kPcm16, 8000, 2));
}

TEST_F(SoundExporter, AResourceNamesAFormatThatTheHostDoesNotKnow) {
  const OwnedHandle resource = NewHandle({});
  soundfile::SoundOutput output(resource.Get());
  ASSERT_EQ(output.Begin(soundfile::CodecParameters{'what', 2, 12}), kSuccess);
  // 30 bytes in 3 packets: the header counts the packets, so it has to say 3 frames.
  ASSERT_EQ(output.Write(CountingBytes(1, 30), 3), kSuccess);
  ASSERT_EQ(output.Finish(), kSuccess);
  const auto header = sound_resource::ReadHeader(HandleBytes(resource.Get()));
  ASSERT_TRUE(header);
  EXPECT_EQ(std::tuple(header->format, header->frames, header->sampleSize, header->compressionId),
            std::tuple(FourCC{'what'}, 3u, 12, -1));
  // The header, the 30 bytes written and the new ones may add up to UINT32_MAX - 1. One byte more,
  // as in the next line, is refused.
  EXPECT_TRUE(output.HasRoomFor(UINT32_MAX - header->dataOffset - 31));
  EXPECT_FALSE(output.HasRoomFor(UINT32_MAX - header->dataOffset - 30));
}

}  // namespace
