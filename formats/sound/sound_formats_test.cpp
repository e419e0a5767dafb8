/*
 * Takes a table of formats through three kinds of exporter, once from a movie and once from a data
 * source, and checks type, rate, channels, length and the largest error of each file.
 * ExpectEveryFormat opens and sets up the exporter for a row, then calls the given function to
 * write. A last test exports six-channel sound without any choice, where success is all that
 * counts.
 */
#include "formats/sound/sound_export_testing.h"
#include "support/code_text.h"

// Every format on every road into a file, read back by libsndfile.

namespace {

using namespace sndfile;

// 9600 frames are 150 packets of 64 for 'ima4', and 1.2 seconds or 720 units of movie time at 600
// a second.
constexpr i32 kRate = 8000, kFrames = 9600;  // whole packets, and whole units of movie time

// The first three fields are what is chosen, written is the format code that libsndfile has to
// report, and error is the largest deviation allowed, in steps of 16-bit sound.
struct Format {
  FourCC fileType, format;
  i16 sampleSize;
  int written;
  f64 error;
};

// One step of 8-bit sound is 256 steps of 16-bit sound. The other two limits leave room for what
// mu-law, A-law and ADPCM lose.
constexpr f64 kOfBytes = 256, kOfLaws = 520, kOfAdpcm = 2500;
// The file does not always get what was chosen: in a WAVE file 'fl32' becomes 32-bit PCM and
// 'ima4' becomes 16-bit PCM, so both rows demand an exact match.
constexpr Format kFormats[] = {
    {'AIFF', 'raw ', 8, kAiffFile | kSigned8, kOfBytes},
    {'AIFF', 'sowt', 16, kAiffFile | kPcm16, 0},
    {'AIFF', 'in24', 24, kAiffFile | kPcm24, 1},
    {'AIFF', 'in32', 32, kAiffFile | kPcm32, 1},
    {'AIFF', 'fl32', 32, kAiffFile | kFloat32, 1},
    {'AIFF', 'fl64', 64, kAiffFile | kFloat64, 1},
    {'AIFF', 'ulaw', 16, kAiffFile | kMuLaw, kOfLaws},
    {'AIFF', 'alaw', 16, kAiffFile | kALaw, kOfLaws},
    {'AIFF', 'ima4', 16, kAiffFile | kImaAdpcm, kOfAdpcm},
    {'WAVE', 'twos', 8, kWaveFile | kUnsigned8, kOfBytes},
    {'WAVE', 'twos', 16, kWaveFile | kPcm16, 0},
    {'WAVE', 'in24', 24, kWaveFile | kPcm24, 1},
    {'WAVE', 'fl32', 32, kWaveFile | kPcm32, 0},
    {'WAVE', 'ima4', 16, kWaveFile | kPcm16, 0},
    {'ULAW', 'raw ', 8, kSunFile | kSigned8, kOfBytes},
    {'ULAW', 'sowt', 16, kSunFile | kPcm16, 0},
    {'ULAW', 'in32', 32, kSunFile | kPcm32, 1},
    {'ULAW', 'fl32', 32, kSunFile | kFloat32, 1},
    {'ULAW', 'fl64', 64, kSunFile | kFloat64, 1},
    {'ULAW', 'ulaw', 16, kSunFile | kMuLaw, kOfLaws},
    {'ULAW', 'alaw', 16, kSunFile | kALaw, kOfLaws},
};

// The first two use the 'spit' exporter, without and with 'hrau'; the third uses 'spt1'.
enum class Path { kSoundSettings, kAudioSettings, kOlderServices };

class SoundFileFormats : public SoundExportTest, public testing::WithParamInterface<Path> {
 protected:
  // The function must ask for Exporter() when it is called, because each row opens another one.
  void ExpectEveryFormat(const std::function<ComponentResult()>& write) {
    for (const Format& format : kFormats) {
      SCOPED_TRACE(CodeText(format.fileType) + CodeText(format.format));
      // With audio settings, a data source is refused for this one.
      if (GetParam() == Path::kAudioSettings && format.fileType == 'WAVE' &&
          format.format == 'ima4')
        continue;
      // The older exporter makes mu-law of this one.
      const bool isOlder = GetParam() == Path::kOlderServices;
      if (isOlder && format.fileType == 'ULAW' && format.format == 'in32') continue;
      // Also removes the file and drops the choice of the row before.
      Open(format.fileType, isOlder ? 'spt1' : 'spit');
      if (GetParam() == Path::kAudioSettings) SwitchOn('hrau');
      ASSERT_EQ(Choose(format.format, format.sampleSize), kSuccess);
      ASSERT_EQ(write(), kSuccess);
      const audio::SoundFileContents file = FileContents();
      EXPECT_EQ(std::tuple(file.format, file.rate, file.channels, file.frames),
                std::tuple(format.written, kRate, 2, kFrames));
      EXPECT_LE(LargestError(file, sound_), format.error);
    }
  }

  const std::vector<i16> sound_ = TestTone(kFrames, 2, kRate, 20);
};

TEST_P(SoundFileFormats, OfAMovie) {
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), sound_, 2, kRate);
  ExpectEveryFormat([&] { return Export(movie.get()); });
}

TEST_P(SoundFileFormats, OfADataSource) {
  ScriptedSource source = SeededSound(sound_, 2, kRate);
  ExpectEveryFormat([&] {
    // The source was given to the exporter of the row before, so the new one needs it again.
    source.AddTo(Exporter());
    return ExportSources();
  });
}

// A film's own sound is more than some of the files can hold.
TEST_P(SoundFileFormats, OfAFilmWithoutAChoice) {
  const bool isOlder = GetParam() == Path::kOlderServices;
  for (const f64 rate : {48000.0, 96000.0}) {
    if (isOlder && rate > 48000) continue;  // its movies cannot say so
    constexpr u32 kBigSigned = StreamFormatRecord::kBigEndian | StreamFormatRecord::kSigned;
    // Six channels of 16 bits make 12 bytes a frame, and a packet is one frame.
    const StreamFormatRecord film{
        rate, 'lpcm', kBigSigned | StreamFormatRecord::kPacked, 12, 1, 12, 6, 16, 0};
    // The older exporter gets this description as it is; for the others it is replaced by one made
    // from the film's format, which can carry 96000 too.
    std::vector<u8> description = TestSoundDescription('twos', 6, 16, 48000);
    if (!isOlder) {
      OwnedHandle newer;
      ASSERT_EQ(HostSoundDescriptionFromFormat(&film, nullptr, 0, nullptr, 0, 'mvlo', newer.Out()),
                kSuccess);
      const std::span<const u8> bytes = HandleBytes(newer.Get());
      description.assign(bytes.begin(), bytes.end());
    }
    const OwnedMovie movie = NewTestMovie();
    // The track counts time in frames, so 9600 frames last 0.2 seconds at 48000 and 0.1 at 96000.
    AddTrackOf(movie.get(), 'soun', static_cast<i32>(rate), description,
               {{std::vector<u8>(12 * 9600), 1, 9600}});
    for (const FourCC fileType : {'AIFF', 'WAVE', 'ULAW', 'sfil', 'snd '}) {
      SCOPED_TRACE(CodeText(fileType));
      Open(fileType, isOlder ? 'spt1' : 'spit');
      if (GetParam() == Path::kAudioSettings) SwitchOn('hrau');
      // This type refuses a file, so it is exported into a handle, which must hold some samples.
      if (fileType == 'snd ')
        EXPECT_FALSE(ExportPiece(movie.get()).empty());
      else
        EXPECT_EQ(Export(movie.get()), kSuccess);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Paths, SoundFileFormats,
                         testing::Values(Path::kSoundSettings, Path::kAudioSettings,
                                         Path::kOlderServices));

}  // namespace
