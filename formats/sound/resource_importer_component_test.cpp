/*
 * Drives the importer through its component calls with hand-made sound resources and checks the
 * resulting tracks, media and reported outcomes. Add imports from a handle and keeps the results
 * in outcome_, from which BytesInTrack reads the samples back; PutSoundFile prepares the file for
 * imports by file. Settings made on the importer stay in force for the later calls of a test, so
 * the order of steps matters in several of them.
 */
#include "codecs/audio/sound_resource_testing.h"
#include "formats/client_resources.h"
#include "formats/import_testing.h"

namespace {

class EatSound : public ImportTest {
 protected:
  EatSound() : ImportTest('sfil') {}

  // One unit of the movie is 10 samples.
  static HandMadeSound Beep(u32 units, u8 first = 0) {
    // A frame is one byte here, so Beep(20) holds 200 frames and lasts 20 units.
    return {.rate = 6000 << 16, .frames = 10 * units, .data = CountingBytes(first, 10 * units)};
  }

  ComponentResult Add(const HandMadeSound& sound, i32 time = 0, u32 flags = 0,
                      Track target = nullptr) {
    // The importer adds its flags to those passed in, so flags of an earlier import would
    // otherwise show up in this one.
    outcome_ = {};
    return CallMovieImporterFromHandle(Importer(), NewHandle(sound.Bytes()).Get(), movie_.get(),
                                       target, &outcome_.track, time, &outcome_.addedDuration,
                                       flags, &outcome_.flags);
  }
  void PutSoundFile(const HandMadeSound& sound, FourCC type = 'snd ') const {
    // Starts from no file, or a resource put there earlier would still be found.
    std::filesystem::remove(file_);
    formats::ClientResources resources;
    ASSERT_EQ(resources.Open(AliasOf(file_).Get(), resources.kReadAndWrite), kSuccess);
    HostResourceAdd(NewHandle(sound.Bytes()).Take(), type, 9, nullptr);
  }

  std::vector<u8> BytesInTrack() const {
    std::vector<u8> bytes;
    for (const TestSamples& samples : SamplesOf(outcome_.track, INT32_MAX))
      bytes.insert(bytes.end(), samples.bytes.begin(), samples.bytes.end());
    return bytes;
  }
};

TEST_F(EatSound, AddsTheSamplesInChunksOfWholeFrames) {
  const HandMadeSound stereo{
      .resourceFormat = 2, .encoding = 0xFF, .channels = 2, .sampleSize = 16};
  const HandMadeSound kova{.encoding = 0xFE, .channels = 2, .compressionId = 3};
  const struct {
    HandMadeSound made;
    i32 chunkSize;
    FourCC format;
    i32 samples;
    // 512 and -1 are both ignored, so 22528 bytes stay the limit and 24000 need two chunks. 1003
    // bytes hold 250 whole frames of 4 bytes, and 6000 frames make 24 chunks.
    std::size_t chunks;
  } kCases[] = {{{}, 512, 'raw ', 24000, 2},
                {stereo, -1, 'sowt', 6000, 2},
                {kova, 513, 'KOV3', 36000, 47},
                {stereo, 1003, 'sowt', 6000, 24}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    HandMadeSound made = c.made;
    // Just below 6000, to show that the time scale is rounded and not cut off.
    made.rate = (6000 << 16) - 1;
    // Times 4 bytes a frame this wraps to 4 in 32 bits, so a size computed that way would look
    // small enough.
    made.frames = 0x40000001;  // more than there are
    made.data = CountingBytes(7, 24000);
    ProgressLog log;
    CallMovieImporterSetChunkSize(Importer(), c.chunkSize);
    CallMovieImporterSetProgressProc(Importer(), ProgressLog::Proc, &log);
    ASSERT_EQ(Add(made, 30, kImportIntoNewTrack), kSuccess);

    EXPECT_EQ(BytesInTrack(), made.data);
    EXPECT_EQ(LoadLittle<FourCC>(&SampleDescriptionOf(outcome_.track)[4]), c.format);
    EXPECT_EQ(HostMediaGetTimeScale(HostTrackMedia(outcome_.track)), 6000);
    EXPECT_EQ(HostMediaGetDuration(HostTrackMedia(outcome_.track)), c.samples);
    EXPECT_EQ(std::tuple(HostTrackGetOffset(outcome_.track), outcome_.addedDuration),
              std::tuple(30, c.samples / 10));
    EXPECT_EQ(outcome_.flags, kImportAddedTrack);
    log.ExpectOneRun();
    // One report for each chunk, with one before and one after them; the last chunk thus has index
    // c.chunks and reports 1.0 in 16.16.
    ASSERT_EQ(log.reports.size(), c.chunks + 2);
    EXPECT_EQ(log.reports[c.chunks].done, 0x10000);
  }
}

TEST_F(EatSound, ChoosesATrackOfTheSameFormat) {
  const Track pictures = AddPictureTrack(movie_.get());
  ASSERT_EQ(Add(Beep(20)), kSuccess);
  const Track first = outcome_.track;
  ASSERT_EQ(Add(Beep(10), 5), kSuccess);
  EXPECT_EQ(std::tuple(outcome_.track, outcome_.addedDuration, outcome_.flags),
            std::tuple(first, 10, 0u));
  // The second sound begins at sample 200 of the media, behind the 20 units of the first, although
  // it plays in their midst.
  EXPECT_EQ(HostTrackMapTimeToMedia(5, first), 200);

  HandMadeSound wide = Beep(20);
  wide.encoding = 0xFF;
  wide.sampleSize = 16;
  EXPECT_EQ(Add(wide, 0, kImportIntoTarget, first), kNoTrack);
  EXPECT_EQ(Add(Beep(1), 0, kImportIntoTarget, pictures), kNoTrack);
  // The same sound is welcome without the free span flag, but time 0 of this track is occupied.
  EXPECT_EQ(Add(Beep(1), 0, kImportIntoTarget | kImportIntoFreeSpan, first), kNoTrack);
  EXPECT_EQ(Add(Beep(1), 0, kImportIntoTarget, first), kSuccess);
  EXPECT_EQ(TrackCount(), 2);
  // The rate matches that of the first track but the sample size does not, so a third track
  // appears.
  ASSERT_EQ(Add(wide), kSuccess);
  EXPECT_EQ(TrackCount(), 3);

  // Its media has the right time scale and no description, which is enough to take the stereo
  // sound that no other track fits.
  const Track empty = HostMovieAddTrack(movie_.get(), 0, 0, kFullVolume);
  HostTrackCreateMedia(empty, 'soun', 6000, nullptr, 0);
  wide.channels = 2;
  ASSERT_EQ(Add(wide), kSuccess);
  EXPECT_EQ(outcome_.track, empty);
}

TEST_F(EatSound, FillsAFreeSpanAndMovesNothing) {
  // Leaves units 0 to 100 free before the sound.
  ASSERT_EQ(Add(Beep(20), 100), kSuccess);
  const Track first = outcome_.track;
  ASSERT_EQ(Add(Beep(10), 0, kImportIntoFreeSpan), kSuccess);
  EXPECT_EQ(std::tuple(outcome_.track, outcome_.addedDuration, outcome_.flags),
            std::tuple(first, 10, kImportUsedFreeSpan));

  CallMovieImporterSetDuration(Importer(), 40);
  ASSERT_EQ(Add(Beep(10), 50, kImportIntoFreeSpan), kSuccess);
  EXPECT_EQ(std::tuple(outcome_.track, outcome_.addedDuration), std::tuple(first, 40));
  // 10 units of sound stretched over 40 play at a quarter of the speed, up to the last unit, 89.
  EXPECT_EQ(HostTrackRateAt(first, 89), kNormalRate / 4);
  // The first sound still starts at 100, so neither import has moved it.
  EXPECT_EQ(HostTrackMapTimeToMedia(100, first), 0);

  // The duration of 40 is still set: 20 to 60 would run into the sound that starts at 50.
  ASSERT_EQ(Add(Beep(10), 20, kImportIntoFreeSpan), kSuccess);
  EXPECT_NE(outcome_.track, first) << "40 units are not free there";
}

TEST_F(EatSound, RefusesWhatHoldsNoWholeFrame) {
  EXPECT_EQ(Add(Beep(0)), kBadParameter);
  // A frame takes 600 bytes, one for each channel, and the data is one byte short of it.
  HandMadeSound made{.encoding = 0xFF, .channels = 600, .frames = 1, .data = CountingBytes(0, 599)};
  EXPECT_EQ(Add(made), kBadParameter);
  // Now the frame is whole, but a chunk of 599 bytes, large enough to be accepted as a setting,
  // cannot hold it.
  made.data.push_back(0);
  CallMovieImporterSetChunkSize(Importer(), 599);
  EXPECT_EQ(Add(made), kBadParameter);
  EXPECT_EQ(TrackCount(), 0);
}

TEST_F(EatSound, ImportsTheSoundOfAFile) {
  const ResFile before = HostCurrentResourceFile();
  // A resource of another type does not count as a sound.
  PutSoundFile(Beep(240), 'PICT');
  EXPECT_EQ(Import(), kResourceMissing);
  PutSoundFile(Beep(240));
  ExpectFailuresLeaveNoTrack();
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(BytesInTrack(), Beep(240).data);
  EXPECT_EQ(HostCurrentResourceFile(), before);
}

TEST_F(EatSound, ARefusalOfProgressTakesTheTrackBack) {
  ProgressLog log{.reports = {}, .refusedUpdate = 1, .refusal = 77};
  CallMovieImporterSetProgressProc(Importer(), ProgressLog::Proc, &log);
  EXPECT_EQ(Add(Beep(20)), 77);
  // The refusal comes back unchanged as the status, and the outcome is emptied along with the
  // removal of the track.
  EXPECT_EQ(std::tuple(TrackCount(), outcome_.track, outcome_.flags), std::tuple(0, nullptr, 0u));
  log.ExpectOneRun();
}

TEST_F(EatSound, KeepsSamplesInTheChosenFileAndSaysWhenThatIsFull) {
  // Creates an empty file for the alias to point to.
  std::ofstream(file_).close();
  EXPECT_EQ(CallMovieImporterSetMediaDataRefOfType(Importer(), nullptr, 'hndl'), kBadParameter);
  ASSERT_EQ(CallMovieImporterSetMediaDataRefOfType(Importer(), AliasOf(file_).Get(), 'alis'),
            kSuccess);
  // The 1500 bytes of the sound go out in chunks of 600, 600 and 300, so a write can fail after
  // others have succeeded.
  CallMovieImporterSetChunkSize(Importer(), 600);
  FailEachWrite([&] { return static_cast<Status>(Add(Beep(150))); });
  // Just the successful attempt has left a track.
  EXPECT_EQ(TrackCount(), 1);
  EXPECT_EQ(BytesInTrack(), Beep(150).data);
  movie_.reset();
  EXPECT_GE(std::filesystem::file_size(file_), 1500u);
}

}  // namespace
