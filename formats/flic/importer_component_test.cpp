/*
 * Imports small FLIC files through the component and checks the track, the samples and the pixels
 * shown. The fixture writes a file of four frames before each test; tests that need another one
 * replace it with PutFile and import again. Expected values follow from the frames, the speed in
 * the header and a movie time scale of 600.
 */
#include "formats/flic/flic_file_testing.h"
#include "formats/import_testing.h"
#include "host/images.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

class FlicImport : public ImportTest {
 protected:
  // The body may use frames_ although it is declared further down: member initializers run before
  // it.
  FlicImport() : ImportTest('FLI ') { PutFile(TestFile().With(frames_)); }

  // The last one changes colour 9, in 6 bits.
  const std::vector<Bytes> frames_ = {FrameBytes({AllColours(), PlainImage(9)}),
                                      FrameBytes({SmallDelta(200)}), FrameBytes({}),
                                      FrameBytes({{kPalette64, {1, 0, 9, 1, 63, 32, 0}}})};
};

TEST_F(FlicImport, FramesBecomeSamplesThatPlay) {
  ASSERT_EQ(Import(0, 60), kSuccess);
  // The media lasts 40 + 80 + 40 = 160 ms, which is 96 units of 1/600 s. The empty frame gets no
  // sample; its 40 ms go to the sample before it.
  EXPECT_EQ(outcome_.addedDuration, 96);
  EXPECT_EQ(HostTrackGetOffset(outcome_.track), 60);
  EXPECT_EQ(HostMediaGetTimeScale(HostTrackMedia(outcome_.track)), 1000);
  EXPECT_EQ(SamplesOf(outcome_.track),
            (std::vector<TestSamples>{{frames_[0], 40},
                                      {frames_[1], 80, 1, kSampleNotKeyFrame},
                                      {frames_[3], 40, 1, kSampleNotKeyFrame}}));

  const auto secondAndThirdPixel = [&](i32 time) {
    const Bytes pixels = PixelsShownAt(movie_.get(), time);
    return Bytes(&pixels.at(3), &pixels.at(9));
  };
  // Time 150 lies in the third sample, which starts at 60 + 72 = 132. Its palette change turns
  // colour 9 from 9, 246, 7 into 255, 130, 0, while the pixel of colour 200 stays as the delta
  // left it.
  EXPECT_EQ(secondAndThirdPixel(150), (Bytes{200, 55, 7, 255, 130, 0}));
  EXPECT_EQ(secondAndThirdPixel(60), (Bytes{9, 246, 7, 9, 246, 7}));
}

TEST_F(FlicImport, TheDescriptionHasTheLastPalette) {
  ASSERT_EQ(Import(), kSuccess);
  const OwnedHandle description = NewHandle(SampleDescriptionOf(outcome_.track));
  EXPECT_EQ(DescriptionOf(description.Get()).depth, 24);
  EXPECT_NE(DescriptionOf(description.Get()).name[0], 0);
  OwnedHandle table;
  ASSERT_EQ(HostImageDescGetColourTable(description.Get(), table.Out()), kSuccess);
  const auto& entries = static_cast<ColourTableRecord*>(*table.Get())->entries;
  // 32 of 63 becomes 130 in 8 bits, and times 257 fills both bytes of a 16-bit component.
  EXPECT_EQ(entries[9].green, 130 * 257);
  EXPECT_EQ(entries[255].red, 0xFFFF);
}

TEST_F(FlicImport, AFileWithoutAKeyFramePlays) {
  PutFile(TestFile{.magic = 0xAF11, .speed = 7}.With(
      {FrameBytes({{kPalette256, {1, 0, 1, 1, 10, 20, 30}}, PlainImage(1)})}));
  ASSERT_EQ(Import(), kSuccess);
  // Files with this magic count their speed in 1/70 s: 7 of them are 0.1 s, or 60 units.
  EXPECT_EQ(outcome_.addedDuration, 60);
  EXPECT_EQ(PixelsShownAt(movie_.get(), 0).at(22), 20);
}

TEST_F(FlicImport, AddsNoTrackForWhatItCannotUse) {
  EXPECT_EQ(Import(kImportIntoTarget), kBadParameter);
  const auto ofSize = [&](u16 width, u16 height) {
    Bytes file = TestFile().With(frames_);
    StoreLittle(&file[8], width);
    StoreLittle(&file[10], height);
    return file;
  };
  // A file without frames is no error, yet adds nothing. A side of 0x8000 is one more than an i16
  // can hold. In the last case the first frame is good and the second is missing, so a track
  // already begun has to go again.
  const std::pair<Bytes, Status> cases[] = {{TestFile().With({}), kSuccess},
                                            {ofSize(0x8000, 1), kBadParameter},
                                            {ofSize(1, 0x8000), kBadParameter},
                                            {Bytes(200), kBadParameter},
                                            {TestFile().With({frames_[0], {}}), kEndOfData}};
  for (const auto& [file, status] : cases) {
    PutFile(file);
    EXPECT_EQ(Import(), status);
  }
  EXPECT_EQ(TrackCount(), 0);
}

TEST_F(FlicImport, TakesPicturesAsLargeAsTheyCanBe) {
  Bytes file = TestFile().With(frames_);
  for (const std::size_t at : {8, 10}) StoreLittle(&file[at], u16{0x7FFF});
  PutFile(file);
  EXPECT_EQ(Import(), kSuccess);
  Rect box{};
  HostMovieGetBox(movie_.get(), &box);
  EXPECT_EQ(std::pair(box.right, box.bottom), std::pair(i16{0x7FFF}, i16{0x7FFF}));
}

TEST_F(FlicImport, KnowsItsFiles) {
  const auto expect = [&](Status status, Bool8 wanted) {
    // 2 is neither answer, so a call that leaves the flag alone is noticed.
    Bool8 ofFile = 2, ofAlias = 2;
    EXPECT_EQ(CallMovieImporterValidateFile(Importer(), &spec_, &ofFile), status);
    EXPECT_EQ(CallMovieImporterValidateDataRef(Importer(), AliasOf(file_).Get(), 'alis', &ofAlias),
              status);
    EXPECT_EQ(ofFile, wanted);
    EXPECT_EQ(ofAlias, wanted);
  };
  expect(kSuccess, true);
  PutFile(Bytes(128));
  expect(kSuccess, false);
  // One byte less than a header turns the answer "not ours" into a read error.
  PutFile(Bytes(127));
  expect(kEndOfData, false);
  std::filesystem::remove(file_);
  expect(kFileNotFound, false);

  OwnedHandle types;
  EXPECT_EQ(CallMovieImporterGetMimeTypes(Importer(), types.Out()), kSuccess);
}

// Four frames make steps of a quarter, where 0x10000 is the whole.
TEST_F(FlicImport, TellsItsProgress) { ExpectProgressAndCancelling({0, 0x4000, 0x8000, 0xC000}); }

TEST_F(FlicImport, LackOfMemoryLeavesNoTrack) { ExpectFailuresLeaveNoTrack(); }

}  // namespace
}  // namespace flic
