/*
 * Tests exports from data sources, with a scripted source in the place of a real one. Tests on
 * both paths run once through the older sound converter and once, with 'hrau' switched on, through
 * audio converters. A test changes the source's descriptions, samples or answers, adds the source
 * to an exporter, exports, and reads the file back to compare its sound or look at its bytes.
 */
#include "codecs/audio/qdm2/settings.h"
#include "export/data_source.h"
#include "formats/sound/sound_export_testing.h"
#include "host/audio_converters.h"

namespace {

using namespace sndfile;
using enum StreamFormatRecord::FormatFlag;

// Packed PCM at 8000 Hz; the byte counts stay 0 for the host to fill in, such as 4 bytes a frame
// for two interleaved channels of 16 bits.
StreamFormatRecord Pcm(u32 channels, u32 bits, u32 flags) {
  StreamFormatRecord format{8000, 'lpcm', flags | kPacked, 0, 1, 0, channels, bits, 0};
  HostPcmFormatFillOut(&format);
  return format;
}

class SoundOfSource : public SoundExportTest {
 protected:
  void OpenFor(FourCC fileType, bool audioSettings) {
    Open(fileType);
    if (audioSettings) SwitchOn('hrau');
    ASSERT_EQ(source_.AddTo(Exporter()), kSuccess);
  }
  void TearDown() override {
    // The source is a member and would outlive the base's TearDown, so its handles are released
    // first.
    source_.descriptionHandles.clear();
    SoundExportTest::TearDown();
  }

  // 2400 frames of two channels, 4800 values in all, which the source delivers 800 frames at a
  // time.
  const std::vector<i16> sound_ = TestTone(2400, 2, 8000, 97);
  ScriptedSource source_ = SeededSound(sound_);
};

// The parameter: with audio settings?
class SoundOfSourceOnBothPaths : public SoundOfSource, public testing::WithParamInterface<bool> {
 protected:
  ComponentResult Write(FourCC fileType = 'WAVE') {
    OpenFor(fileType, GetParam());
    EXPECT_EQ(Choose('sowt'), kSuccess);
    return ExportSources();
  }
};
INSTANTIATE_TEST_SUITE_P(Paths, SoundOfSourceOnBothPaths, testing::Bool());

TEST_P(SoundOfSourceOnBothPaths, AChangeOfDescriptionLeavesOneSound) {
  source_.descriptions.push_back(TestSoundDescription('twos', 1, 16, 8000));
  source_.samples[1] = {BigEndianBytes(std::vector<i16>(800, 1000)), 1, 800, 2};
  // The mono sample covers frames 800 to 1599; spread over two channels these are the values 1600
  // to 3199, all 1000.
  std::vector<i16> expected = sound_;
  std::fill_n(expected.begin() + 1600, 1600, 1000);
  ASSERT_EQ(Write(), kSuccess);
  EXPECT_EQ(audio::PartsOf(FileBytes()).data, LittleEndianBytes(expected));
  // Each sample is asked for once, and the question at 2400 finds the end.
  EXPECT_EQ(source_.askedTimes, (std::vector{0, 800, 1600, 2400}));
}

TEST_P(SoundOfSourceOnBothPaths, DecodesAndChangesTheRate) {
  source_.descriptions[1] = TestSoundDescription('ulaw', 1, 16, 4000);
  // 400 frames at 4000 Hz last 0.1 seconds, which makes 800 frames at 8000 Hz.
  source_.samples = {{std::vector<u8>(400, 0xCF), 1, 400, 1}};
  ASSERT_EQ(Write(), kSuccess);
  const audio::SoundFileContents file = FileContents();
  ASSERT_EQ(file.frames, 800);
  // The mu-law byte 0xCF inverts to 0x30, exponent 3 and mantissa 0, so it stands for (132 << 3) -
  // 132 = 924. Value 800 is in frame 400 of the stereo file, far from the ends, where a change of
  // rate may distort.
  EXPECT_NEAR(file.samples[800] * 32768, 924, 2);
}

TEST_P(SoundOfSourceOnBothPaths, AFaultySourceEndsTheWriteWithTheFirstHeader) {
  source_.samples[1].status = kReadFailed;
  EXPECT_EQ(Write(), kReadFailed);
  // The size of the data chunk in a WAVE header; it is still 0 because Finish, which writes the
  // totals, was not reached.
  EXPECT_EQ(LoadLittle<u32>(&FileBytes().at(40)), 0u);

  source_ = SeededSound(sound_);
  source_.kind = 'vide';
  Open('WAVE');
  EXPECT_EQ(source_.AddTo(Exporter()), kBadParameter);
  EXPECT_EQ(ExportSources(), kBadParameter);
}

TEST_P(SoundOfSourceOnBothPaths, AFormatThatTheFileCannotNameCostsNoOlderFile) {
  OpenFor('ULAW', GetParam());
  source_.Answer('ssct', 'ima4')
      .Answer('osbd', StreamFormatRecord{8000, 'ima4', 0, 0, 0, 0, 2, 0, 0});
  std::ofstream(file_) << "old";
  EXPECT_EQ(ExportSources(), kBadParameter);
  // The refusal comes before the file is begun, so the three bytes of the older one are still
  // there.
  EXPECT_EQ(FileBytes().size(), 3u);
}

TEST_P(SoundOfSourceOnBothPaths, ASourceThatNeverGetsOnIsRefused) {
  const OwnedHandle description = NewHandle(source_.descriptions[0]);
  // Names a description of seed 1 at any time, but gives no data and never reports an end.
  const DataFetchProc fetch = [](void* handle, ExportDataRequest* request) {
    EXPECT_EQ(request->trackId, 1u);
    request->description = static_cast<Handle>(handle);
    request->descriptionType = 'soun';
    request->descriptionSeed = 1;
    return kSuccess;
  };
  if (GetParam()) SwitchOn('hrau');
  ASSERT_EQ(Choose('twos'), kSuccess);
  i32 id = 0;
  ASSERT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', 8000, &id, nullptr, fetch,
                                           description.Get()),
            kSuccess);
  EXPECT_EQ(id, 1);
  EXPECT_EQ(source_.AddTo(Exporter()), kBadParameter);
  EXPECT_EQ(ExportSources(), kBadParameter);
}

// Their sources count in movie time.
TEST_P(SoundOfSourceOnBothPaths, TheSoundOfAnOlderMovieExporterIsWhole) {
  const std::vector<i16> tone = TestTone(3 * 8000, 2, 8000, 97);
  const OwnedMovie movie = NewTestMovie();
  for (const std::size_t silentChannel : {0, 1}) {
    std::vector<i16> half = tone;
    // Each track carries one channel of the tone and silence in the other, so only the mix of both
    // tracks gives the tone back.
    for (std::size_t i = silentChannel; i < half.size(); i += 2) half[i] = 0;
    AddSoundTrack(movie.get(), half, 2, 8000);
  }
  const OwnedInstance older(HostComponentOpenDefault('spt1', 'MooV'));
  exporting::DataSource source;
  ASSERT_EQ(CallMovieExporterNewGetDataProc(older.Get(), 'soun', &source.timeScale, movie.get(),
                                            nullptr, 0, INT32_MAX, &source.property, &source.fetch,
                                            &source.refCon),
            kSuccess);
  EXPECT_EQ(source.timeScale, 600);
  for (const FourCC fileType : {'AIFF', 'WAVE'}) {
    Open(fileType);
    if (GetParam()) SwitchOn('hrau');
    ASSERT_EQ(Choose('twos'), kSuccess);
    i32 id = 0;
    ASSERT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', source.timeScale, &id, nullptr,
                                             source.fetch, source.refCon),
              kSuccess);
    ASSERT_EQ(ExportSources(), kSuccess);
    const audio::SoundFileContents file = FileContents();
    // At 600 units a second the three seconds are 1800 units but 24000 frames of 8000 Hz, so a
    // mix-up of the two would show here.
    EXPECT_EQ(file.frames, 3 * file.rate);
    EXPECT_LT(LargestError(file, tone), 3);
  }
  CallMovieExporterDisposeGetDataProc(older.Get(), source.property, source.fetch, source.refCon);
}

TEST_P(SoundOfSourceOnBothPaths, ProgressFollowsTheDurationThatTheSourceTells) {
  const auto reports = [&] {
    ProgressLog log;
    OpenFor('WAVE', GetParam());
    Choose('sowt');
    CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
    EXPECT_EQ(ExportSources(), kSuccess);
    return log;
  };
  EXPECT_TRUE(reports().reports.empty());
  source_.Answer('dura', TimeRecord{0, 600, nullptr});
  // With a duration of 0 SourceFile::Report passes nothing on, so these two do not come from the
  // samples.
  EXPECT_EQ(reports().reports.size(), 2u);
  source_.TellDuration();
  reports().ExpectOneRun();
}

TEST_P(SoundOfSourceOnBothPaths, FailuresAreTold) {
  OpenFor('AIFF', GetParam());
  ASSERT_EQ(Choose('ima4', 16, 1), kSuccess);
  ExpectFailuresAreTold([&] { return ExportSources(); });
}

TEST_F(SoundOfSource, HasTheLastWordOnTheFormatButForThatOfWave) {
  OpenFor('AIFF', false);
  ASSERT_EQ(ExportSources(), kSuccess);
  audio::SoundFileContents file = FileContents();
  EXPECT_EQ(std::tuple(file.format, file.rate, file.channels),
            std::tuple(kAiffFile | kSigned8, 22050, 1));

  source_.Answer('ssrt', 8000u << 16).Answer('sscc', i16{2}).Answer('ssss', i16{24});
  for (const auto& [fileType, format, written] :
       {std::tuple<FourCC, FourCC, int>('WAVE', 'ulaw', kWaveFile | kPcm24),
        {'AIFF', 'sowt', kAiffFile | kPcm24},
        {'ULAW', 'raw ', kSunFile | kPcm24}}) {
    source_.Answer('ssct', format);
    OpenFor(fileType, false);
    // The choice of 8 bits and one channel must lose to the source's answers; only WAVE disregards
    // the codec that it names.
    ASSERT_EQ(Choose('twos', 8, 1), kSuccess);
    ASSERT_EQ(ExportSources(), kSuccess);
    file = FileContents();
    EXPECT_EQ(file.format, written);
    EXPECT_EQ(LargestError(file, sound_), 0);
  }
}

TEST_F(SoundOfSource, ItsStreamFormatIsMadeToFitTheFile) {
  // Each format has something that its file does not hold: little-endian samples for AIFF,
  // big-endian ones for WAVE, separate channels for a Sun file.
  for (const auto& [fileType, format] :
       {std::pair<FourCC, StreamFormatRecord>('AIFF', Pcm(2, 16, kSigned)),
        {'WAVE', Pcm(2, 32, kFloat | kBigEndian)},
        {'ULAW', Pcm(2, 32, kFloat | kNonInterleaved)}}) {
    source_.Answer('osbd', format);
    OpenFor(fileType, true);
    ASSERT_EQ(ExportSources(), kSuccess);
    EXPECT_EQ(LargestError(FileContents(), sound_), 0);
  }
  source_.Answer('osbd', StreamFormatRecord{8000, 'ulaw', 0, 0, 0, 0, 2, 0, 0});
  OpenFor('WAVE', true);
  ASSERT_EQ(Choose('sowt'), kSuccess);
  EXPECT_EQ(ExportSources(), kBadParameter);
}

TEST_F(SoundOfSource, SixChannelsAreMixedByTheirLayout) {
  std::vector<i16> firstOnly(6 * 800);
  for (std::size_t i = 0; i < firstOnly.size(); i += 6) firstOnly[i] = 8000;
  source_ = SeededSound(firstOnly, 6);
  const StreamFormatRecord format = Pcm(6, 16, kSigned);
  // The bitmap sets six bits but leaves out the lowest, left, so the first channel is the right
  // one and the tone must come out there alone.
  const ChannelLayoutRecord rightFirst{ChannelLayoutRecord::kByBitmap, 0x7E, 0, {}};
  OwnedHandle description;
  ASSERT_EQ(HostSoundDescriptionFromFormat(&format, &rightFirst, sizeof rightFirst, nullptr, 0,
                                           'mvv2', description.Out()),
            kSuccess);
  const std::span<const u8> bytes = HandleBytes(description.Get());
  source_.descriptions[1].assign(bytes.begin(), bytes.end());
  source_.Answer('osbd', Pcm(2, 16, kSigned));
  OpenFor('WAVE', true);
  ASSERT_EQ(ExportSources(), kSuccess);
  const audio::SoundFileContents file = FileContents();
  ASSERT_EQ(file.frames, 800);
  EXPECT_EQ(LargestError(file, std::vector<i16>{0, 8000, 0, 8000}), 0);
}

TEST_F(SoundOfSource, AudioSettingsRefuseNoSoundAtAllAndTheSeedZero) {
  // The first sample ends the sound at once; the second has data but the seed 0, the value that
  // WriteRuns starts from as the last seed seen.
  for (const ScriptedSource::Sample& sample : {ScriptedSource::Sample{{}, 0, 0}, {{1, 2, 3, 4}}}) {
    source_.samples = {sample};
    source_.Answer('osbd', Pcm(2, 16, kSigned));
    OpenFor('WAVE', true);
    EXPECT_EQ(ExportSources(), kBadParameter);
    // The header of 44 bytes is written before the first run is asked for, so it stays.
    EXPECT_EQ(FileBytes().size(), 44u);
  }
}

// What stands in the first chunk of that name in an AIFF file.
std::span<const u8> ChunkOf(std::span<const u8> aiff, std::string_view name) {
  const auto header = std::ranges::search(aiff, name);
  // When the name is not found the match is empty and lies at the end, so this returns nothing in
  // that case too.
  if (aiff.end() - header.end() < 4) return {};
  const u32 size = LoadBig<u32>(&*header.end());
  return std::span(header.end(), aiff.end()).subspan(4).first(size);
}

// With the movie's sound, and that of a source that names no settings.
TEST_F(SoundOfSource, Qdm2FilesHoldWhatTheirDecoderNeeds) {
  const std::vector<i16> sound = TestTone(2 * 11025, 1, 11025);
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), sound, 1, 11025);
  source_ = SeededSound(sound, 1, 11025);
  enum Origin { kMovie, kSource, kSourceWithSettingsForOtherSound };
  for (const FourCC type : {'spit', 'spt1'})
    for (const Origin origin : {kMovie, kSource, kSourceWithSettingsForOtherSound}) {
      SCOPED_TRACE(testing::Message() << type << ' ' << origin);
      Open('AIFF', type);
      source_.AddTo(Exporter());
      source_.answers.clear();
      if (origin == kMovie)
        ASSERT_EQ(Choose('QDM2', 16, 1, 11025), kSuccess);
      else
        source_.Answer('ssct', 'QDM2').Answer('sscc', i16{1}).Answer('ssrt', 11025 << 16);
      source_.handles.clear();
      // These settings are for stereo at 44100 Hz; the file must describe mono at 11025 Hz all the
      // same.
      if (origin == kSourceWithSettingsForOtherSound)
        source_.handles['cdec'] = audio::qdm2::WaveChain({.channels = 2, .sampleRate = 44100});
      ASSERT_EQ(origin == kMovie ? Export(movie.get()) : ExportSources(), kSuccess);

      const std::vector<u8> file = FileBytes();
      const std::span<const u8> settings = ChunkOf(file, "wave");
      const auto own = std::ranges::search(settings, std::string_view("QDCA"));
      ASSERT_GE(settings.end() - own.end(), 28);
      const auto word = [&](int index) { return LoadBig<u32>(&own.end()[4 * index]); };
      EXPECT_EQ(std::pair(word(1), word(2)), std::pair(1u, 11025u));
      // SSND begins with an offset and a block size, 8 bytes in all, ahead of the sound.
      const std::size_t bytes = ChunkOf(file, "SSND").size() - 8;
      // The frame count follows the two bytes for the channels; for this compressed sound it
      // counts packets, whose size is word 6.
      EXPECT_EQ(LoadBig<u32>(&ChunkOf(file, "COMM")[2]), bytes / word(6));
    }
}

// Under the address sanitizer this shows who reads beyond such settings.
TEST_F(SoundOfSource, SettingsThatAreCutShortAreNotReadBeyondTheirEnd) {
  const std::vector<u8> format{0, 0, 0, 12, 'f', 'r', 'm', 'a', 'Q', 'D', 'M', '2'};
  std::vector<u8> claimsTooMuch = format;
  // This atom claims 9 * 256 + 36 = 2340 bytes, but only 12 are there.
  claimsTooMuch.insert(claimsTooMuch.end(), {0, 0, 9, 36, 'Q', 'D', 'C', 'A', 0, 0, 0, 1});
  for (const FourCC type : {'spit', 'spt1'})
    for (const std::vector<u8>& settings : {format, claimsTooMuch}) {
      Open('AIFF', type);
      source_.AddTo(Exporter());
      source_.Answer('ssct', 'QDM2').handles['cdec'] = settings;
      EXPECT_EQ(ExportSources(), kSuccess);
    }
}

}  // namespace
