/*
 * Exports made-up sound to a real file and checks the result by walking its atoms, comparing bytes
 * or having the host play it back. Tests on SoundRoads run twice, once for each converter, and
 * expect the same result unless they ask GetParam. The StreamExport tests give the format as audio
 * settings do. A source stays attached to the exporter after AddTo, so a test can change its
 * answers and export again; it has to outlive those exports. Two small tests at the end check byte
 * and packet helpers alone.
 */
#include "export/sound/sound_writer.h"

#include <cmath>

#include "codecs/audio/qdm2/settings.h"
#include "codecs/audio/wave_chain.h"
#include "export/export_testing.h"
#include "export/sound/decoder_packets.h"
#include "export/sound/movie_sound.h"
#include "export/sound/packet_references.h"
#include "host/settings_calls.h"
#include "support/byte_order.h"
#include "support/program_testing.h"

// Sound from a client's data source to the file, on both roads.

namespace {

// The parameter says whether the older sound converter is used.
class SoundRoads : public ExportTest, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    ExportTest::SetUp();
    Set('smec', Bool8{GetParam()});
  }

  // Attaches the source, exports and keeps the first track in track_ for later checks. Call it
  // once for a source; a further export goes through ExportSources.
  std::vector<u8> Written(ScriptedSource& source) {
    EXPECT_EQ(source.AddTo(Exporter()), kSuccess);
    EXPECT_EQ(ExportSources(), kSuccess);
    const file_walk::File file = file_walk::Walk(file_);
    track_ = file.tracks.at(0);
    return file.Bytes(track_);
  }

  // The exported sound as the host reads it back, in 16 bits.
  std::vector<i16> Heard() const {
    const OwnedMovie movie = OpenMovieFile(file_);
    exporting::OwnedAudioReader reader;
    StreamFormatRecord format{};
    EXPECT_EQ(exporting::OpenAudioReader(movie.get(), nullptr, reader), kSuccess);
    exporting::GetReaderFormat(reader.Get(), format);
    const u32 channels = format.channelsPerFrame;
    // Rate and channels stay as the reader gave them; only the samples become 16-bit PCM, side by
    // side.
    format = {format.sampleRate, 'lpcm', 12, 2 * channels, 1, 2 * channels, channels, 16, 0};
    HostMovieAudioReaderSetProperty(reader.Get(), 'xaud', 'asbd', sizeof format, &format);

    // Room for 100,000 frames, so a longer sound would be cut. The read puts the number it really
    // got into `frames`, and the vector shrinks to that.
    u32 frames = 100'000;
    std::vector<i16> sound(frames * channels);
    SoundBufferList list{1, {{channels, frames * format.bytesPerFrame, sound.data()}}};
    EXPECT_EQ(HostMovieAudioReaderRead(reader.Get(), &frames, &list, nullptr), kSuccess);
    sound.resize(frames * channels);
    return sound;
  }

  // Signal to error in decibels over the length of the original. Missing samples count as 0, and
  // extra ones are ignored. The error starts at 1, so that an exact copy does not divide by zero.
  static f64 DecibelsAboveError(std::span<const i16> sound, std::span<const i16> original) {
    f64 signal = 0, error = 1;
    for (std::size_t i = 0; i < original.size(); ++i) {
      signal += std::pow(original[i], 2);
      error += std::pow(original[i] - (i < sound.size() ? sound[i] : 0), 2);
    }
    return 10 * std::log10(signal / error);
  }

  file_walk::Track track_;
};
INSTANTIATE_TEST_SUITE_P(Export, SoundRoads, testing::Bool(), [](const auto& info) {
  return info.param ? "SoundConverter" : "AudioConverters";
});

TEST_P(SoundRoads, LaysOutASecondOfSoundAsEver) {
  const std::vector<i16> tone = TestTone(44100);
  ScriptedSource source = ScriptedSource::Sound(tone);
  // 'raw ' with 16 bits is written as 'twos', which is why the bytes are expected big-endian.
  source.Answer('ssct', 'raw ').Answer('ssss', i16{16});
  EXPECT_EQ(Written(source), BigEndianBytes(tone));
  EXPECT_EQ(LoadBig<FourCC>(&track_.descriptions[0][4]), FourCC{'twos'});
  EXPECT_EQ(track_.samples[0].offset, 48u);
  // 44100 stereo frames of 16 bits are 176400 bytes. From offset 48 they end at 176448, where
  // 'moov' begins. The size at offset 40 is 176408, the data with 8 bytes of header.
  EXPECT_EQ(file_walk::Walk(file_).topAtoms.back(), std::pair(FourCC{'moov'}, u64{176448}));
  EXPECT_EQ(LoadBig<u32>(&FileBytes()[40]), 0x0002B118u);
}

TEST_P(SoundRoads, MakesThePcmThatSoxMakes) {
  const std::vector<i16> tone = TestTone(3000);
  std::ofstream(folder_ / "in.raw", std::ios::binary)
      .write(reinterpret_cast<const char*>(tone.data()), 2 * std::ssize(tone));
  ScriptedSource source = ScriptedSource::Sound(tone);
  source.AddTo(Exporter());
  for (const auto& [format, encoding] : {std::pair('in24', "-e signed -b 24"),
                                         {'in32', "-e signed -b 32"},
                                         {'fl32', "-e float -b 32"}}) {
    if (GetParam() && format != 'fl32') continue;  // those encoders repeat the high bits below
    source.Answer('ssct', format);
    ASSERT_EQ(ExportSources(), kSuccess);
    const file_walk::File file = file_walk::Walk(file_);
    const std::vector<u8> bytes = file.Bytes(file.tracks.at(0));
    const ProgramResult sox =
        RunCommand("sox -r 44100 -c 2 -e signed -b 16 -L " + Quote(folder_ / "in.raw") +
                   " -t raw -B " + encoding + " -");
    EXPECT_TRUE(std::string(bytes.begin(), bytes.end()) == sox.output) << encoding;
  }
}

TEST_P(SoundRoads, CompressesMixesAndChangesTheRate) {
  const struct {
    FourCC format;
    i16 channels;
    u32 rate;
    f64 leastDecibels;
  } cases[] = {{'ima4', 2, 44100, 30},
               {'ulaw', 2, 44100, 30},
               {'twos', 2, 22050, 40},
               {'ima4', 1, 48000, 28}};
  ScriptedSource source = ScriptedSource::Sound(TestTone(22050, 1), 1);
  source.AddTo(Exporter());
  for (const auto& [format, channels, rate, leastDecibels] : cases) {
    source.Answer('ssct', format).Answer('sscc', channels).Answer('ssrt', rate << 16);
    ASSERT_EQ(ExportSources(), kSuccess);
    // Half a second at the new rate, with the one channel repeated for each of the output.
    std::vector<i16> expected;
    for (const i16 sample : TestTone(rate / 2, 1, rate))
      expected.insert(expected.end(), channels, sample);
    const std::vector<i16> heard = Heard();
    // Sizes count samples of all channels, so the room is 150 frames. A packet of 'ima4' alone can
    // add up to 63.
    EXPECT_NEAR(heard.size(), expected.size(), 150 * channels) << rate;
    EXPECT_GT(DecibelsAboveError(heard, expected), leastDecibels) << rate;
  }
}

// The audio settings name the client's rate for every format.
TEST_P(SoundRoads, FeedsOnlyACompressorThatChangesTheRateAtAnotherOne) {
  const ComponentSpec search{'scom', 'ulaw', 0, 0, 0};
  const Component codec = HostComponentNextMatch(0, &search);
  ScriptedSource source = ScriptedSource::Sound(TestTone(44100, 1), 1);
  // 44100u, because 44100 << 16 is 2890137600, too much for a signed int. 22050 << 16 still fits.
  source.Answer('ssct', 'ulaw').Answer('ssrt', 22050 << 16).Answer('ssir', 44100u << 16);
  source.AddTo(Exporter());
  for (const u8 flags : {0, 8}) {
    const u8 published[8] = {0, 0, 0, 0, 0, 0, 0, flags};
    StandInPublishResource(codec, 'snfo', 1, sizeof published, published);
    EXPECT_EQ(ExportSources(), kSuccess);
    const file_walk::File file = file_walk::Walk(file_);
    EXPECT_EQ(file.tracks.at(0).timeScale, 22050u);
    // 'ulaw' has one byte for a mono frame, so the size tells the rate at which the codec was fed.
    // Only the older converter with the flag set feeds it 44100 frames for the second; the track's
    // time scale is 22050 in either case.
    EXPECT_EQ(file.Bytes(file.tracks[0]).size(), GetParam() && flags ? 44100u : 22050u);
  }
  // The codec was found with the host and is not this test's own, so the flags are taken away
  // again.
  StandInPublishResource(codec, 'snfo', 1, 0, nullptr);
}

TEST_P(SoundRoads, LosesNothingAtANewDescription) {
  // Changes fall inside a step, and on the beginning of one.
  for (const i32 firstFrames : {1000, 22050}) {
    // A new exporter for each length, as the source of the pass before is still attached to the
    // old one. The choice of converter has to be set again with it.
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    Set('smec', Bool8{GetParam()});
    const std::vector<i16> first = TestTone(firstFrames), mono = TestTone(30000, 1),
                           last = TestTone(500);
    ScriptedSource source = ScriptedSource::Sound(first);
    source.descriptions.push_back(TestSoundDescription('twos', 1, 16, 44100));
    source.samples.push_back({BigEndianBytes(mono), 1, 30000, 1});
    source.samples.push_back(ScriptedSource::Sound(last).samples[0]);

    std::vector<i16> expected = first;
    // Mono goes into both channels of the output, whose format was fixed by the stereo run before
    // it.
    for (const i16 sample : mono) expected.insert(expected.end(), 2, sample);
    expected.insert(expected.end(), last.begin(), last.end());
    EXPECT_TRUE(Written(source.Answer('ssct', 'twos')) == BigEndianBytes(expected)) << firstFrames;
    EXPECT_EQ(track_.descriptions.size(), 1u);
  }
}

TEST_P(SoundRoads, TakesADescriptionOfTheNewestVersion) {
  const std::vector<i16> tone = TestTone(4410);
  ScriptedSource source = ScriptedSource::Sound(tone);
  source.descriptions[0] = NewestDescription({44100, 'lpcm', 12, 4, 1, 4, 2, 16, 0});
  EXPECT_EQ(Written(source.Answer('ssct', 'twos')), BigEndianBytes(tone));
}

TEST_P(SoundRoads, CountsWhatIsLeftOfCompressedStereoOnce) {
  ScriptedSource source = ScriptedSource::Sound(TestTone(100));
  source.descriptions.push_back(source.descriptions[0]);
  source.samples.push_back(source.samples[0]);
  // The second description is equal to the first but has another number, so a new run begins. Each
  // run has 100 frames, which fill two packets of 64 with the rest padded: 4 packets in all, of 2
  // * 34 bytes.
  source.samples[1].description = 1;
  const std::vector<u8> bytes = Written(source.Answer('ssct', 'ima4'));
  EXPECT_EQ(track_.mediaDuration, 4u * 64);
  EXPECT_EQ(bytes.size(), 4u * 68);
}

// Channels and rate in the settings of a QDM2 track; none without those.
std::vector<u32> Qdm2Terms(const file_walk::Track& track) {
  const std::vector<u8>& description = track.descriptions.at(0);
  const auto settings = std::ranges::search(description, std::string_view("QDCA"));
  // A search that finds nothing ends at the end of the description, so this covers missing
  // settings as well as short ones.
  if (description.end() - settings.end() < 28) return {};
  return {LoadBig<u32>(&settings.end()[4]), LoadBig<u32>(&settings.end()[8])};
}

TEST_P(SoundRoads, GivesTheDecoderTheSettingsOfItsEncoder) {
  ScriptedSource source = ScriptedSource::Sound(TestTone(4 * 11025, 1, 11025), 1, 11025);
  Written(source.Answer('ssct', 'QDM2'));
  EXPECT_EQ(Qdm2Terms(track_), (std::vector<u32>{1, 11025}));
  EXPECT_NEAR(track_.mediaDuration, 4 * 11025, 2048);

  // These settings say stereo at 44100 Hz, while the sound is mono at 11025 Hz. The track has to
  // carry the terms of the sound.
  source.handles['cdec'] = audio::qdm2::WaveChain({.channels = 2, .sampleRate = 44100});
  ASSERT_EQ(ExportSources(), kSuccess);
  track_ = file_walk::Walk(file_).tracks.at(0);
  EXPECT_EQ(Qdm2Terms(track_), (std::vector<u32>{1, 11025})) << "chosen for another sound";
  EXPECT_NEAR(track_.mediaDuration, 4 * 11025, 2048);

  // Without this the chosen settings would go along with 'in24' and put a 'wave' into its
  // description.
  source.handles.clear();
  source.Answer('ssct', 'in24');
  ASSERT_EQ(ExportSources(), kSuccess);
  track_ = file_walk::Walk(file_).tracks.at(0);
  EXPECT_TRUE(std::ranges::search(track_.descriptions.at(0), std::string_view("wave")).empty())
      << "it needs none";
}

TEST_P(SoundRoads, ChosenCodecSettingsFollowTheRateAndTheChannels) {
  const std::vector<i16> tone = TestTone(22050, 1, 22050);
  ScriptedSource source = ScriptedSource::Sound(tone, 1, 22050);
  // With 'ucfg' the exporter's own settings count first, and the source's answers replace them
  // singly.
  source.Answer('ucfg', Bool8{1}).AddTo(Exporter());
  const auto choose = [&](FourCC format, const std::vector<u8>& codecSettings) {
    // Stereo at 44100 Hz is chosen first, and the codec settings are put on top of it.
    ChooseSound(format, 2, 44100);
    ChangeSettings('soun', [&](Instance sound) {
      const OwnedHandle chain = NewHandle(codecSettings);
      const Handle given = chain.Get();
      CallStdCompressionSetInfo(sound, 'cdec', &given);
    });
  };
  const auto write = [&] {
    ASSERT_EQ(ExportSources(), kSuccess);
    track_ = file_walk::Walk(file_).tracks.at(0);
  };

  choose('QDM2', audio::qdm2::WaveChain({}));
  write();
  EXPECT_EQ(Qdm2Terms(track_), (std::vector<u32>{2, 44100}));
  ChooseSound('QDM2', 1, 11025);
  write();
  EXPECT_EQ(Qdm2Terms(track_), (std::vector<u32>{1, 11025}));
  // The source now names the rate alone, so 22050 replaces 11025 while the one channel of the
  // exporter stays.
  source.Answer('ssrt', 22050u << 16);
  write();
  EXPECT_EQ(Qdm2Terms(track_), (std::vector<u32>{1, 22050}));

  source.Answer('sscc', i16{1});
  choose('fl32', audio::PcmWaveChain('fl32', std::endian::little));
  write();
  const std::vector<u8> samples = file_walk::Walk(file_).Bytes(track_);
  // Four bytes for a mono frame put sample 100 at byte 400. Rate and channels are the source's
  // again, so it can be compared directly, scaled from 16 bits to 1.0.
  EXPECT_NEAR(std::bit_cast<f32>(LoadLittle<u32>(&samples.at(400))), tone[100] / 32768.0, 1e-4);
  EXPECT_GT(DecibelsAboveError(Heard(), tone), 60);
}

TEST_P(SoundRoads, FailsWithItsSourceAndDoesWithoutAnEmptyOne) {
  ScriptedSource empty = ScriptedSource::Sound({}),
                 noFrames = ScriptedSource::Pictures({.count = 0});
  ScriptedSource source = ScriptedSource::Sound(TestTone(44100));
  empty.AddTo(Exporter());
  noFrames.AddTo(Exporter());
  Written(source);
  // Neither the empty sound nor the source without pictures gets a track.
  EXPECT_EQ(file_walk::Walk(file_).tracks.size(), 1u);

  // The export has begun to write by the time a later sample fails. The source's own status must
  // come back, and no file may remain.
  source.samples[2].status = -36;
  EXPECT_EQ(ExportSources(), -36);
  EXPECT_EQ(FilesInFolder(), 0u);
}

TEST_P(SoundRoads, LeavesNoTraceOfAFailure) {
  ScriptedSource source = ScriptedSource::Sound(TestTone(500));
  // Compresses, mixes to mono and halves the rate in one export, so a failure can strike in any of
  // these.
  source.Answer('ssct', 'ima4')
      .Answer('sscc', i16{1})
      .Answer('ssrt', 22050 << 16)
      .AddTo(Exporter());
  ExpectFailuresLeaveNoTrace([&] { return ExportSources(); });
}

// A file that is full for some data handler.
TEST_P(SoundRoads, AFileThatTakesNoMoreIsNoEndOfTheSound) {
  using namespace exporting;
  const ComponentSpec spec{'dhlr', 'full', 'mine', 0, 0};
  const auto refuse = [](ComponentParamBlock* block, void*) -> ComponentResult {
    // Negative selectors are the component manager's own, such as open and close, and have to
    // succeed for the handler to open. Its other calls report the end of data.
    return block->selector < 0 ? kSuccess : kEndOfData;
  };
  const OwnedInstance handler(HostComponentOpenInstance(
      HostComponentRegister(&spec, refuse, 1, nullptr, nullptr, nullptr)));
  const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, 8000));
  const DataSource source{'soun', 8000, [](void*, i32, FourCC, void*) { return kBadParameter; },
                          [](void* refCon, ExportDataRequest* request) {
                            // The source never ends: each request gets one more second of silence.
                            // An end can thus come only from the file.
                            static u8 second[2 * 8000];
                            request->descriptionType = 'soun';
                            request->description = static_cast<Handle>(refCon);
                            request->data = second;
                            request->dataSize = sizeof second;
                            request->sampleCount = 8000;
                            return kSuccess;
                          },
                          description.Get()};
  const OwnedMovie movie = NewTestMovie();
  FileAppender file(handler.Get(), 0);
  const auto open = GetParam() ? NewSoundConverterWriter : NewAudioConverterWriter;
  // The file's kEndOfData has to come out as a failure. Passed on as it is, it would read as a
  // sound completely written.
  EXPECT_EQ(open(source, {movie.get(), file}, {})->AdvanceTo(4000), kDamagedData);
}

using StreamExport = ExportTest;

TEST_F(StreamExport, TakesFormatAndLayoutAsAudioSettingsGiveThem) {
  SwitchOn('hrau');
  ScriptedSource source = ScriptedSource::Sound(TestTone(4410));
  const ChannelLayoutRecord layout{ChannelLayoutRecord::kDiscrete | 3, 0, 0, {}};
  source.Answer('hrau', Bool8{1})
      .Answer('osbd', StreamFormatRecord{96000, 'lpcm', 14, 9, 1, 9, 3, 24, 0});
  source.Answer('clsz', u32{sizeof layout}).Answer('clay', layout).AddTo(Exporter());
  ASSERT_EQ(ExportSources(), kSuccess);
  const file_walk::File file = file_walk::Walk(file_);
  EXPECT_EQ(file.tracks.at(0).timeScale, 96000u);
  // 4410 frames at 44100 Hz become 9600 at 96000 Hz, each of three channels with 3 bytes.
  EXPECT_EQ(file.Bytes(file.tracks[0]).size(), 9600u * 9);

  // Without an answer for its size the layout is not asked for at all, and the three channels no
  // longer stand against the two of the next format.
  source.answers.erase('clsz');
  source.Answer('osbd', StreamFormatRecord{44100, 'ima4', 0, 0, 0, 0, 2, 16, 0});
  ASSERT_EQ(ExportSources(), kSuccess) << "the packets are worked out";
  // 4410 frames need 68.9 packets of 64, so 69.
  EXPECT_EQ(file_walk::Walk(file_).tracks.at(0).mediaDuration, 69u * 64);

  source.Answer('osbd', StreamFormatRecord{22050, 'QDM2', 0, 0, 0, 0, 1, 0, 0});
  ASSERT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(Qdm2Terms(file_walk::Walk(file_).tracks.at(0)), (std::vector<u32>{1, 22050}));

  // The channels lie apart in this format, so its 2 bytes a frame are those of one channel.
  source.Answer('osbd', StreamFormatRecord{44100, 'lpcm', 0x2E, 2, 1, 2, 2, 16, 0});
  ASSERT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(file_walk::Walk(file_).Bytes(file_walk::Walk(file_).tracks.at(0)),
            BigEndianBytes(TestTone(4410)))
      << "a file has the channels side by side";

  source.Answer('osbd', StreamFormatRecord{44100, 'none', 0, 0, 0, 0, 2, 0, 0});
  // A format that nobody knows has to fail with an error instead of leaving an odd track.
  EXPECT_LT(ExportSources(), 0);
}

// The exporter has a layout of two channels, and the source a format of one.
TEST_F(StreamExport, ALayoutCountsOnlyWithItsChannels) {
  SwitchOn('hrau');
  std::vector<i16> rightAlone(2 * 441);
  // Sound in the right channel alone. If the output took just the left one, it would be silent.
  for (std::size_t i = 1; i < rightAlone.size(); i += 2) rightAlone[i] = 8000;
  ScriptedSource source = ScriptedSource::Sound(rightAlone);
  source.Answer('hrau', Bool8{1})
      .Answer('ucfg', Bool8{1})
      .Answer('osbd', StreamFormatRecord{44100, 'lpcm', 12, 2, 1, 2, 1, 16, 0})
      .AddTo(Exporter());
  ASSERT_EQ(ExportSources(), kSuccess);
  const file_walk::File file = file_walk::Walk(file_);
  const std::vector<u8> sound = file.Bytes(file.tracks.at(0));
  ASSERT_EQ(sound.size(), 2u * 441);
  // Frame 200 of the mono output. An even mix of 0 and 8000 is about 4000, so anything over 3000
  // shows that the right channel is in it.
  EXPECT_GT(LoadLittle<i16>(&sound[400]), 3000);
}

TEST_F(StreamExport, MonoIsAsLoudAsTheMovie) {
  ChooseSound('twos', 1);
  // The same 8820 samples serve as 4410 stereo frames or 8820 mono ones. Mixing must neither add
  // the two channels up nor halve a single one.
  const std::vector<i16> sound(2 * 4410, 20000);
  for (const Bool8 alwaysStereo : {0, 1})
    for (const i16 channels : {1, 2}) {
      Set('smss', alwaysStereo);
      const OwnedMovie movie = NewTestMovie();
      AddSoundTrack(movie.get(), sound, channels);
      ASSERT_EQ(Export(movie.get()), kSuccess);
      const file_walk::File file = file_walk::Walk(file_);
      EXPECT_NEAR(LoadBig<i16>(&file.Bytes(file.tracks.at(0))[1000]), 20000, 1)
          << channels << " channels, 'smss' " << +alwaysStereo;
    }
}

TEST(PacketReferences, CountPacketsOfOneSizeTogether) {
  // Only neighbours of one size are joined. The last packet has 5 bytes like the first two, but
  // the one of 7 lies between, so it gets a reference of its own at offset 17.
  const PacketDescription packets[] = {{0, 0, 5}, {5, 0, 5}, {10, 0, 7}, {17, 0, 5}};
  const std::vector<SampleReference> references = exporting::ReferencesTo(packets, 1024);
  ASSERT_EQ(references.size(), 3u);
  const std::tuple<i64, u32, u32> expected[] = {{0, 10, 2}, {10, 7, 1}, {17, 5, 1}};
  for (std::size_t i = 0; i < 3; ++i) {
    const SampleReference reference = references[i];
    EXPECT_EQ(std::tuple(reference.dataOffset, reference.dataSize, reference.sampleCount),
              expected[i]);
    EXPECT_EQ(u32{reference.duration}, 1024u);
  }
}

TEST(Mpeg4AudioSettings, AreAChainAroundTheCookie) {
  const std::vector<u8> chain = exporting::Mpeg4AudioSettings(std::vector<u8>{'x', 'y'});
  EXPECT_EQ(
      std::string(chain.begin(), chain.end()),
      std::string("\0\0\0\14frmamp4a\0\0\0\14mp4a\0\0\0\0\0\0\0\16esds\0\0\0\0xy\0\0\0\10\0\0\0\0",
                  46));
}

}  // namespace
