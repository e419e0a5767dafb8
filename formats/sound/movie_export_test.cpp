/*
 * Exports small movies made in memory through the exporter component and compares the bytes,
 * format or status that come out with the samples that went in. A test builds a movie, may open an
 * exporter for a file type and choose a format, and then calls Export for a file or ExportPiece
 * for a piece of a longer whole. The exporter stays open from call to call, so that many tests
 * export more than once to see what is carried over. Movie time has 600 units a second unless a
 * test sets another scale: 150 units at 8000 Hz are 2000 frames.
 */
#include "formats/sound/movie_export.h"

#include "export/sources/movie_source.h"
#include "formats/sound/sound_export_testing.h"
#include "host/length_prefixed.h"
#include "host/resources.h"
#include "support/code_text.h"

namespace {

using namespace sndfile;

class SoundOfMovie : public SoundExportTest {
 protected:
  // The samples are interleaved, so the length follows from the channels: the 16000 values of
  // sound_ are 8000 stereo frames, or 600 movie units, but 16000 mono frames, or 1200 units.
  static OwnedMovie MovieOf(std::span<const i16> sound, i16 channels = 2, i32 rate = 8000) {
    OwnedMovie movie = NewTestMovie();
    AddSoundTrack(movie.get(), sound, channels, rate);
    return movie;
  }

  std::vector<u8> SamplesInResourceFile() const {
    ResFile file = -1;
    EXPECT_EQ(HostAliasResourceFileOpen(alias_.Get(), 1, &file, 0), kSuccess);
    // The samples are copied out before the file is closed, since a resource goes with its file.
    std::vector<u8> samples = SamplesInResource(HostResourceGetFromCurrentFile('snd ', 128));
    HostAliasResourceFileClose(file);
    return samples;
  }

  const std::vector<i16> sound_ = TestTone(8000, 2, 8000, 97);
};

// Depth and channels follow the source as far as the file type can hold them. Sound of 24 bits
// stays so in WAVE, mu-law becomes PCM of 16 bits in AIFF, and six channels become two unless the
// audio settings are switched on and the file is an AIFF.
TEST_F(SoundOfMovie, KeepsOfItsOwnFormatWhatTheFileCarries) {
  const struct {
    FourCC source;
    i16 bits, channels;
    FourCC fileType;
    bool audioSettings;
    int written, writtenChannels;
  } kCases[] = {
      {'raw ', 8, 1, 'WAVE', false, kWaveFile | kUnsigned8, 1},
      {'raw ', 8, 1, 'AIFF', false, kAiffFile | kSigned8, 1},
      {'in24', 24, 2, 'WAVE', false, kWaveFile | kPcm24, 2},
      {'fl32', 32, 2, 'AIFF', false, kAiffFile | kFloat32, 2},
      {'ulaw', 16, 1, 'AIFF', false, kAiffFile | kPcm16, 1},
      {'sowt', 16, 2, 'ULAW', false, kSunFile | kMuLaw, 2},
      {'in24', 24, 6, 'AIFF', false, kAiffFile | kPcm16, 2},
      {'in24', 24, 6, 'AIFF', true, kAiffFile | kPcm24, 6},
      {'in24', 24, 6, 'WAVE', true, kWaveFile | kPcm24, 2},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'soun', 8000, TestSoundDescription(c.source, c.channels, c.bits, 8000),
               {{std::vector<u8>(400 * c.channels * c.bits / 8), 1, 400}});
    Open(c.fileType);
    if (c.audioSettings) SwitchOn('hrau');
    for (int again = 0; again < 2; ++again) {
      // An export goes behind a whole file that is already there, so the first has to go before
      // the second can be measured alone.
      std::filesystem::remove(file_);
      ASSERT_EQ(Export(movie.get()), kSuccess);
      const audio::SoundFileContents file = FileContents();
      EXPECT_EQ(std::tuple(file.format, file.rate, file.channels, file.frames),
                std::tuple(c.written, 8000, c.writtenChannels, 400));
    }
  }
}

// Six channels are chosen, a stereo movie gets two, and the next movie with six must get six
// again: the limit belongs to one export and not to the choice.
TEST_F(SoundOfMovie, ChosenChannelsComeBackAfterAMovieThatHasFewer) {
  const OwnedMovie stereo = MovieOf(TestTone(800, 2, 8000)), six = NewTestMovie();
  AddTrackOf(six.get(), 'soun', 8000, TestSoundDescription('in24', 6, 24, 8000),
             {{std::vector<u8>(400 * 6 * 3), 1, 400}});
  Open('AIFF');
  SwitchOn('hrau');
  ASSERT_EQ(Choose('in24', 24, 6), kSuccess);
  const OwnedHandle atoms = SettingsAtoms();
  for (const bool fromAtoms : {false, true}) {
    Open('AIFF');
    SwitchOn('hrau');
    ASSERT_EQ(
        fromAtoms ? CallMovieExporterSetSettings(Exporter(), atoms.Get()) : Choose('in24', 24, 6),
        kSuccess);
    for (const auto& [movie, channels] :
         {std::pair(six.get(), 6), {stereo.get(), 2}, {six.get(), 6}, {stereo.get(), 2}}) {
      std::filesystem::remove(file_);
      ASSERT_EQ(Export(movie), kSuccess);
      EXPECT_EQ(FileContents().channels, channels) << fromAtoms;
      EXPECT_EQ(FileContents().format, kAiffFile | kPcm24);
    }
    // The last movie limits neither what is stored nor what is restored.
    const OwnedHandle later = SettingsAtoms();
    // One set of atoms was taken before the exports and the other just after a stereo movie. Both
    // are restored right behind another stereo export, where a limit left over would show as two
    // channels.
    for (const OwnedHandle* const stored : {&atoms, &later}) {
      ASSERT_EQ(Export(stereo.get()), kSuccess);
      ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), stored->Get()), kSuccess);
      std::filesystem::remove(file_);
      ASSERT_EQ(Export(six.get()), kSuccess);
      EXPECT_EQ(FileContents().channels, 6);
    }
  }
}

// Without a choice, an export finds its format from the movie, here a mono one. Were that kept as
// if chosen, the atoms would differ afterwards.
TEST_F(SoundOfMovie, AnExportSettlesNothingThatWasNotChosen) {
  Open('AIFF');
  SwitchOn('hrau');
  const OwnedHandle before = SettingsAtoms();
  ASSERT_EQ(Export(MovieOf(TestTone(800, 1, 8000), 1).get()), kSuccess);
  const OwnedHandle after = SettingsAtoms();
  EXPECT_TRUE(std::ranges::equal(HandleBytes(after.Get()), HandleBytes(before.Get())));
}

TEST_F(SoundOfMovie, WritesARangeOfOneTrackBehindWhatTheFileHolds) {
  const OwnedMovie movie = MovieOf(TestTone(8000, 2, 8000, 500));
  // The first track sounds at the same time, so that the samples would differ if it were mixed in.
  const Track track = AddSoundTrack(movie.get(), sound_, 2, 8000);
  Open('WAVE');
  std::ofstream(file_) << "old";
  ASSERT_EQ(Export(movie.get(), track, 150, 300), kSuccess);
  const std::vector<u8> bytes = FileBytes();
  // The three bytes of the older content stay in front, and the WAVE file begins at offset 3. The
  // range of 150 units and 300 more is frames 2000 to 5999, with two values to a frame.
  const audio::WaveParts parts = audio::PartsOf({bytes.begin() + 3, bytes.end()});
  EXPECT_EQ(parts.data, LittleEndianBytes(std::span(sound_).subspan(2 * 2000, 2 * 4000)));
}

TEST_F(SoundOfMovie, FollowsAnOlderOneThatIsWholeAndReplacesOneThatWasBrokenOff) {
  const OwnedMovie movie = MovieOf(sound_);
  for (const FourCC exporter : {'spit', 'spt1'})
    for (const auto& [fileType, format] : {std::pair<FourCC, FourCC>('WAVE', 'sowt'),
                                           {'AIFF', 'twos'},
                                           {'AIFF', 'ulaw'},
                                           {'ULAW', 'ulaw'}}) {
      SCOPED_TRACE(CodeText(exporter) + CodeText(fileType) + CodeText(format));
      Open(fileType, exporter);
      ASSERT_EQ(Choose(format), kSuccess);
      ASSERT_EQ(Export(movie.get()), kSuccess);
      const std::vector<u8> once = FileBytes();
      std::vector<u8> twice = once;
      twice.insert(twice.end(), once.begin(), once.end());
      ASSERT_EQ(Export(movie.get()), kSuccess);
      EXPECT_TRUE(FileBytes() == twice);

      std::filesystem::remove(file_);
      // One update is refused, which leaves a file that was begun. The log stays installed for the
      // exports that follow, and those run through, so it has to live as long as they do.
      ProgressLog stoppedOnce{.reports = {}, .refusedUpdate = 1};
      CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &stoppedOnce);
      EXPECT_EQ(Export(movie.get()), kCancelled);
      EXPECT_FALSE(FileBytes().empty());
      ASSERT_EQ(Export(movie.get()), kSuccess);
      EXPECT_TRUE(FileBytes() == once);

      // Some disks tell only when the sound is closed that they had no room for it.
      for (const i32 failing : {0, 1, 2, 3}) {
        std::filesystem::remove(file_);
        StandInFailWrite(failing);
        EXPECT_EQ(Export(movie.get()), kDiskFull);
        // The failure is switched off before the next export, which has to find the remains and
        // begin the file again instead of following them.
        StandInFailWrite(-1);
        ASSERT_EQ(Export(movie.get()), kSuccess);
        EXPECT_TRUE(FileBytes() == once) << failing;
      }
    }
}

TEST_F(SoundOfMovie, MixesTracksAndEndsWithTheLastOfThem) {
  const OwnedMovie movie = MovieOf(std::vector<i16>(400, 100), 1);
  AddSoundTrack(movie.get(), std::vector<i16>(800, 20), 1, 8000);
  AddPictureTrack(movie.get());
  // The tracks add up to 120 for 400 frames, and then the longer one goes on alone with 20. The
  // picture track adds nothing to the length.
  std::vector<i16> mix(800, 20);
  std::fill_n(mix.begin(), 400, 120);
  Open('snd ');
  EXPECT_EQ(ExportPiece(movie.get()), LittleEndianBytes(mix));
}

// Movie time is too coarse for the end of such sound.
TEST_F(SoundOfMovie, EndsWithItsLastSample) {
  // A movie unit is 73.5 frames here. 600 units stop 73 samples short of the end, and 601 are half
  // a sample too many, so no whole unit marks the last sample.
  const std::vector<i16> sound = TestTone(44173, 1);
  const OwnedMovie movie = MovieOf(sound, 1, 44100);
  AddPictureTrack(movie.get(), {.count = 50});
  const i32 end = HostTrackGetDuration(HostMovieGetTrackAt(movie.get(), 1));
  for (const FourCC exporter : {'spit', 'spt1'}) {
    SCOPED_TRACE(CodeText(exporter));
    Open('WAVE', exporter);
    ASSERT_EQ(Export(movie.get(), nullptr, 0, end), kSuccess);
    EXPECT_TRUE(audio::PartsOf(FileBytes()).data == LittleEndianBytes(sound));
    Open('snd ', exporter);
    std::vector<u8> joined;
    // The pieces go on to twice the end, and those behind the last sample must add nothing.
    for (i32 start = 0; start < 2 * end; start += end / 2)
      std::ranges::copy(ExportPiece(movie.get(), start, end / 2), std::back_inserter(joined));
    EXPECT_TRUE(joined == LittleEndianBytes(sound));
  }

  // Its last piece is shorter than a frame.
  const OwnedMovie fine = NewTestMovie(44100);
  // At 44100 units a second a frame lasts about 5.5 units. Seven pieces of 12605 units end at
  // 88235, which is frame 16006.35, so that the eighth has only two thirds of a frame left and
  // still must bring sample 16007.
  const std::vector<i16> slow = TestTone(16007, 1, 8000);
  AddSoundTrack(fine.get(), slow, 1, 8000);
  Open('snd ');
  std::vector<u8> joined;
  for (i32 start = 0; start < HostMovieGetDuration(fine.get()); start += 12605)
    std::ranges::copy(ExportPiece(fine.get(), start, 12605), std::back_inserter(joined));
  EXPECT_TRUE(joined == LittleEndianBytes(slow));
}

TEST_F(SoundOfMovie, OneChannelThatIsPannedBecomesTwo) {
  const OwnedMovie movie = MovieOf(std::vector<i16>(400, 1000), 1);
  // This balance puts the sound wholly on the left, which one channel cannot express: a sample of
  // 1000 becomes the frame 1000, 0.
  StandInSetBalance(HostTrackMedia(HostMovieGetTrackAt(movie.get(), 1)), -128);
  ASSERT_EQ(Export(movie.get()), kSuccess);
  const audio::SoundFileContents file = FileContents();
  ASSERT_EQ(file.channels, 2);
  EXPECT_EQ(LargestError(file, std::vector<i16>{1000, 0, 1000, 0}), 0);

  Open('AIFF');
  // A new movie has yet to open the media handler that knows.
  ExpectFailuresAreTold([&] {
    OwnedMovie copy;
    // A copy that fails is a failure to be told like that of the export, so its status is passed
    // on.
    const Status status = exporting::CopyMovie(movie.get(), copy);
    return status ? ComponentResult{status} : Export(copy.get());
  });
}

// Mu-law stores 8 bits but stands for a wider range, so its stored size must not pull the mix down
// to 8 bits.
TEST_F(SoundOfMovie, CompressedSoundKeepsItsDepthBesideSoundOf8Bits) {
  const OwnedMovie movie = NewTestMovie();
  for (const FourCC format : {'raw ', 'ulaw'})
    AddTrackOf(movie.get(), 'soun', 8000, TestSoundDescription(format, 1, 8, 8000),
               {{std::vector<u8>(400), 1, 400}});
  Open('WAVE');
  ASSERT_EQ(Export(movie.get()), kSuccess);
  EXPECT_EQ(FileContents().format, kWaveFile | kPcm16);
}

TEST_F(SoundOfMovie, AiffOfOddLengthEndsWithAPadByte) {
  const OwnedMovie movie = MovieOf(sound_);
  ASSERT_EQ(Choose('twos', 8, 1), kSuccess);
  // One unit is 13.3 frames and gives 13, or 13 bytes of 8 bits in mono. The pad byte makes the
  // file even, and the size at offset 4 counts it too.
  ASSERT_EQ(Export(movie.get(), nullptr, 0, 1), kSuccess);
  const std::vector<u8> bytes = FileBytes();
  EXPECT_EQ(bytes.size() % 2, 0u);
  EXPECT_EQ(LoadBig<u32>(&bytes[4]), bytes.size() - 8);
  EXPECT_EQ(FileContents().frames, 13);
}

TEST_F(SoundOfMovie, PiecesJoinToTheWhole) {
  const OwnedMovie movie = MovieOf(sound_);
  for (const auto& [format, rate] :
       {std::pair<FourCC, i32>('sowt', 8000), {'twos', 11025}, {'ima4', 8000}, {'KOV3', 22050}}) {
    SCOPED_TRACE(CodeText(format));
    Open('snd ');
    ASSERT_EQ(Choose(format, 16, 2, rate), kSuccess);
    const std::vector<u8> whole = ExportPiece(movie.get());
    // Two empty results would be equal as well.
    ASSERT_GT(whole.size(), 8000u);
    std::vector<u8> joined;
    // A piece of 77 units is 1026.67 frames, so that the cuts fall between frames and inside
    // packets. Starting each piece by itself would repeat or lose some. The last one starts at 539
    // and reaches past the end at 600.
    for (i32 start = 0; start < 600; start += 77)
      std::ranges::copy(ExportPiece(movie.get(), start, 77), std::back_inserter(joined));
    EXPECT_EQ(joined, whole);
  }
}

TEST_F(SoundOfMovie, APieceElsewhereOrOfAnotherMovieBeginsAfresh) {
  Open('snd ');
  // This movie has the same length and rate, so that only its samples of 5 tell whether its stream
  // was used again for the next one.
  ExportPiece(MovieOf(std::vector<i16>(sound_.size(), 5)).get(), 0, 150);
  const OwnedMovie movie = MovieOf(sound_);
  const auto framesFrom = [&](std::size_t first) {
    return LittleEndianBytes(std::span(sound_).subspan(2 * first, 2 * 2000));
  };
  EXPECT_EQ(ExportPiece(movie.get(), 0, 150), framesFrom(0));
  // The piece before ended at 150. A start 6 units later is no continuation, and 156 units are
  // exactly frame 2080.
  EXPECT_EQ(ExportPiece(movie.get(), 156, 150), framesFrom(2080));
  // By itself 309 would be frame 4120, but the last piece ended at 306, frame 4080, and 3 units
  // are passed over without losing sound.
  EXPECT_EQ(ExportPiece(movie.get(), 309, 150), framesFrom(4080));  // close enough to go on
}

TEST_F(SoundOfMovie, OtherRangesBeginWhereTheyAreAskedTo) {
  const OwnedMovie movie = MovieOf(sound_, 1);
  AddSoundTrack(movie.get(), std::vector<i16>(8000), 1, 8000);
  const std::vector<u8> expected = LittleEndianBytes(std::span(sound_).subspan(2040, 2000));
  for (const FourCC exporter : {'spit', 'spt1'}) {
    SCOPED_TRACE(CodeText(exporter));
    Open('snd ', exporter);
    // This piece ends at 150 and the next starts at 153, as near as one that would go on
    // elsewhere. But the series did not begin with the movie, so the next must start exactly at
    // 153, which is frame 2040 and not 2000.
    ExportPiece(movie.get(), 30, 120);
    EXPECT_EQ(ExportPiece(movie.get(), 153, 150), expected) << "not from the beginning on";
    Open('sfil', exporter);
    ASSERT_EQ(Export(movie.get(), nullptr, 0, 150), kSuccess);
    std::filesystem::remove(file_);
    // Here the first range did begin with the movie, but an export to a file is never taken as the
    // next piece.
    ASSERT_EQ(Export(movie.get(), nullptr, 153, 150), kSuccess);
    EXPECT_EQ(SamplesInResourceFile(), expected) << "no piece";
  }
}

TEST_F(SoundOfMovie, AResourceFileHoldsItUnderTheNameOfTheFile) {
  const OwnedMovie movie = MovieOf(sound_);
  Open('sfil');
  const ResFile before = HostCurrentResourceFile();
  FileSpec spec{};
  ASSERT_EQ(HostAliasResolve(alias_.Get(), &spec), kSuccess);
  ASSERT_EQ(CallMovieExporterToFile(Exporter(), &spec, movie.get(), nullptr, 0, 600), kSuccess);
  EXPECT_EQ(HostCurrentResourceFile(), before);
  EXPECT_EQ(SamplesInResourceFile(), LittleEndianBytes(sound_));
  const std::vector<u8> bytes = FileBytes();
  // The name is stored behind its length, so the 3 belongs to what is searched for.
  EXPECT_FALSE(std::ranges::search(bytes, std::string_view("\3out")).empty());
}

// An AIFF file keeps floats, as the first test shows, but a resource gets big-endian integers of
// 16 bits: 0.5 becomes 0x4000 and -1 becomes 0x8000.
TEST_F(SoundOfMovie, FloatsBecomeIntegersForAResource) {
  const OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'soun', 8000, TestSoundDescription('fl32', 1, 32, 8000),
             {{{0x3F, 0, 0, 0, 0xBF, 0x80, 0, 0}, 1, 2}});  // 0.5 and -1
  Open('sfil');
  SwitchOn('hrau');
  ASSERT_EQ(Export(movie.get()), kSuccess);
  EXPECT_EQ(SamplesInResourceFile(), std::vector<u8>({0x40, 0, 0x80, 0}));
}

TEST_F(SoundOfMovie, RefusesWhatHasNoSound) {
  const OwnedMovie movie = MovieOf(sound_), silent = NewTestMovie();
  const Track heard = HostMovieGetTrackAt(movie.get(), 1), seen = AddPictureTrack(silent.get());
  EXPECT_EQ(Export(silent.get()), kNoTrack);
  EXPECT_EQ(Export(silent.get(), seen), kNoTrack);
  // This track has sound, but in another movie.
  EXPECT_EQ(Export(silent.get(), heard), kNoTrack);
  // The movie lasts 600 units, so a range that starts there is already behind it.
  EXPECT_EQ(Export(movie.get(), heard, 600), kBadTime);
  EXPECT_FALSE(std::filesystem::exists(file_));
  for (const auto& [asked, track, expected] : {std::tuple(movie.get(), Track{}, 1),
                                               {movie.get(), heard, 1},
                                               {silent.get(), Track{}, 0},
                                               {silent.get(), seen, 0}}) {
    // Neither 0 nor 1, so that an answer that was never written is noticed.
    Bool8 valid = 7;
    EXPECT_EQ(CallMovieExporterValidate(Exporter(), asked, track, &valid), kSuccess);
    EXPECT_EQ(valid, expected);
  }
  Open('sfil');
  EXPECT_EQ(Export(silent.get()), kNoTrack);
  EXPECT_FALSE(std::filesystem::exists(file_));
}

TEST_F(SoundOfMovie, TheLimitOfFourGigabytesCountsFromTheStartOfTheRange) {
  // At 32000 bytes a second two days are about 5.5 billion bytes, more than 32 bits can count,
  // though the movie holds just two seconds of sound with a gap between them. From the second copy
  // on there are 32000 bytes.
  constexpr i32 kTwoDays = 2 * 24 * 3600 * 600;
  const OwnedMovie movie = NewTestMovie();
  const Track track = AddSoundTrack(movie.get(), sound_, 2, 8000);
  ASSERT_EQ(HostTrackInsertMedia(track, kTwoDays, 0, 8000, 0x10000), kSuccess);
  Open('WAVE');
  EXPECT_EQ(Export(movie.get()), soundfile::kRangeTooLong);
  Open('WAVE');
  ASSERT_EQ(Export(movie.get(), nullptr, kTwoDays), kSuccess);
  EXPECT_EQ(audio::PartsOf(FileBytes()).data, LittleEndianBytes(sound_));
}

TEST_F(SoundOfMovie, TellsItsProgressAndCanBeStopped) {
  const OwnedMovie movie = MovieOf(sound_);
  ProgressLog whole, stopped{.reports = {}, .refusedUpdate = 1};
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &whole);
  ASSERT_EQ(Export(movie.get()), kSuccess);
  whole.ExpectOneRun();
  // The last report but one tells of the whole, as 0x10000 is 1 in fixed point.
  EXPECT_EQ(whole.reports.end()[-2].done, 0x10000);
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &stopped);
  EXPECT_EQ(Export(movie.get()), kCancelled);
  EXPECT_EQ(stopped.reports.size(), 3u);
}

TEST_F(SoundOfMovie, FailuresAreTold) {
  const OwnedMovie movie = MovieOf(std::span(sound_).first(800));
  for (const auto& [fileType, audioSettings] :
       {std::pair<FourCC, bool>('AIFF', false), {'sfil', false}, {'AIFF', true}}) {
    Open(fileType);
    if (audioSettings) SwitchOn('hrau');
    ASSERT_EQ(Choose('ima4'), kSuccess);
    ExpectFailuresAreTold([&] { return Export(movie.get()); });
  }
  Open('AIFF');
  ExpectFailuresAreTold([&] {
    // Written again for each run, since a run may have replaced it.
    std::ofstream(file_) << ".snd" << std::string(20, '\0');  // an export that was broken off
    return Export(movie.get());
  });
}

}  // namespace
