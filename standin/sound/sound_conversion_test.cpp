#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "host/sound.h"
#include "standin/host_testing.h"

using audio::BytesOf, audio::LivelySound, audio::SamplesOf, audio::SoundFileInMemory;

namespace {

using Bytes = std::vector<u8>;

SoundBufferRecord Sound(FourCC format, u16 channels, u16 sampleSize, u32 rate = 48000) {
  return {0, format, channels, sampleSize, rate << 16, 0, nullptr, 0};
}

class SoundConversion : public HostTest {
 protected:
  void TearDown() override {
    HostSoundConversionClose(converter);
    HostTest::TearDown();
  }

  void Open(const SoundBufferRecord& from, const SoundBufferRecord& to) {
    HostSoundConversionClose(converter);
    ASSERT_EQ(HostSoundConversionOpen(&from, &to, &converter), kSuccess);
  }

  // Converts in steps of a budget, and finishes.
  Bytes Convert(const Bytes& sound, u32 budget) {
    EXPECT_EQ(HostSoundConversionBegin(converter), kSuccess);
    u32 inputFrames, inputBytes, outputBytes, frames, bytes;
    HostSoundConversionBufferSizes(converter, budget, &inputFrames, &inputBytes, &outputBytes);
    const u32 packetBytes = inputBytes / inputFrames;
    Bytes converted, step(outputBytes);
    for (std::size_t at = 0; at < sound.size(); at += inputBytes) {
      const u32 given = static_cast<u32>(std::min<std::size_t>(inputBytes, sound.size() - at));
      EXPECT_EQ(HostSoundConversionRun(converter, &sound[at], given / packetBytes, step.data(),
                                       &frames, &bytes),
                kSuccess);
      EXPECT_LE(bytes, outputBytes);
      converted.insert(converted.end(), step.begin(), step.begin() + bytes);
    }
    EXPECT_EQ(HostSoundConversionFinish(converter, step.data(), &frames, &bytes), kSuccess);
    EXPECT_EQ(bytes > 0, frames > 0);
    converted.insert(converted.end(), step.begin(), step.begin() + bytes);
    return converted;
  }

  SoundConverter converter = nullptr;
};

// What the library's encoders write is read by a reader that knows nothing of them.
TEST_F(SoundConversion, AnotherReaderUnderstandsWhatTheEncodersWrite) {
  const std::vector<i16> sound = LivelySound(5000, 2);
  const struct {
    FourCC format;
    int rawFormat;
    i32 (*mostError)(i32 magnitude);  // half a step
  } cases[] = {
      {'fl32', sndfile::kFloat32 | sndfile::kBigEndian, nullptr},
      {'fl64', sndfile::kFloat64 | sndfile::kBigEndian, nullptr},
      {'in24', sndfile::kPcm24 | sndfile::kBigEndian, nullptr},
      {'in32', sndfile::kPcm32 | sndfile::kBigEndian, nullptr},
      {'alaw', sndfile::kALaw,
       [](i32 magnitude) { return 1 << (26 - __builtin_clz(magnitude | 256)); }},
      {'ulaw', sndfile::kMuLaw,
       [](i32 magnitude) { return 1 << (26 - __builtin_clz(magnitude + 132)); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rawFormat);
    Open(Sound('sowt', 2, 16), Sound(c.format, 2, 16));
    SoundFileInMemory file(Convert(BytesOf(sound), 10000));
    const std::vector<i16> read = file.Read(sound.size(), sndfile::kRawFile | c.rawFormat, 2);
    ASSERT_EQ(read.size(), sound.size());
    for (std::size_t i = 0; i < sound.size(); ++i)
      ASSERT_LE(std::abs(read[i] - sound[i]), c.mostError ? c.mostError(std::abs(sound[i])) : 0)
          << i << ": " << sound[i];
  }
}

TEST_F(SoundConversion, DecodesWaveAdpcmWithTheFilesSettings) {
  const std::vector<i16> sound = LivelySound(5000, 2);
  SoundFileInMemory file;
  file.Write(sndfile::kWaveFile | sndfile::kImaAdpcm, 2, sound);
  const audio::WaveParts wave = audio::PartsOf(file.Bytes());
  Bytes chain(8 + wave.format.size() + 8);
  StoreBig(&chain[0], static_cast<u32>(8 + wave.format.size()));
  StoreBig(&chain[4], 0x6D730011);
  std::ranges::copy(wave.format, &chain[8]);
  StoreBig(&chain[chain.size() - 8], 8);

  Open(Sound(0x6D730011, 2, 16), Sound('twos', 2, 16));
  EXPECT_EQ(HostSoundConversionSetSetting(converter, 'wave', chain.data()), kSuccess);
  Bytes converted = Convert(wave.data, 5000);
  for (std::size_t i = 0; i + 1 < converted.size(); i += 2)
    std::swap(converted[i], converted[i + 1]);
  std::vector<i16> decoded = SamplesOf(converted);
  ASSERT_GE(decoded.size(), sound.size());
  decoded.resize(sound.size());
  EXPECT_EQ(decoded, file.Read(sound.size()));
}

TEST_F(SoundConversion, ConvertsSizesOrdersChannelsAndRates) {
  const struct {
    SoundBufferRecord from, to;
    Bytes in, out;
  } cases[] = {
      {Sound('sowt', 1, 16), Sound('twos', 1, 16), {1, 2, 3, 4}, {2, 1, 4, 3}},
      {Sound('raw ', 1, 8), Sound('sowt', 2, 16), {0x90}, {0, 0x10, 0, 0x10}},
      {Sound('twos', 2, 24), Sound('raw ', 1, 8), {0x10, 0, 0, 0x20, 0, 0}, {0x98}},
      {Sound('raw ', 1, 8, 10),
       Sound('raw ', 1, 8, 20),
       {100, 110, 120},
       {100, 105, 110, 115, 120}},
      {Sound('raw ', 1, 8, 20), Sound('raw ', 1, 8, 10), {100, 110, 120}, {100, 120}},
      {Sound('raw ', 1, 8), Sound('raw ', 1, 8, 0), {100, 110, 120}, {100, 110, 120}},
      {Sound('ulaw', 1, 16), Sound('sowt', 1, 16), {0xFF, 0x80}, {0, 0, 0x7C, 0x7D}},
      {Sound('alaw', 1, 16), Sound('sowt', 1, 16), {0xD5, 0x2A}, {8, 0, 0, 0x82}},
  };
  for (const auto& c : cases) {
    Open(c.from, c.to);
    EXPECT_EQ(Convert(c.in, 4096), c.out) << "case " << &c - cases;
  }
}

// Small output buffers get everything too, packet by packet; silence completes the last one.
TEST_F(SoundConversion, PullsWhatTheClientFillsIn) {
  struct Client {
    std::vector<i16> sound = LivelySound(1000, 1);
    SoundBufferRecord record = Sound('sowt', 1, 16);
    u32 given = 0;
  } client;
  const SoundSourceFillProc fill = [](SoundBufferRecord** record, void* refCon) -> Bool8 {
    auto& from = *static_cast<Client*>(refCon);
    from.record.buffer = reinterpret_cast<u8*>(&from.sound[from.given]);
    from.record.sampleCount = 100;
    *record = &from.record;
    if (from.given == 1000 - 100) return 0;
    from.given += 100;
    return 1;
  };
  for (const u32 size : {34u, 100u, 5000u}) {
    Open(Sound('sowt', 1, 16), Sound('ima4', 1, 16));
    client.given = 0;
    Bytes room(size);
    u32 bytes, frames, flags = kMoreSoundIsHeld, total = 0;
    for (; flags & kMoreSoundIsHeld; total += bytes) {
      ASSERT_EQ(HostSoundConversionPull(converter, fill, &client, room.data(), size, &bytes,
                                        &frames, &flags),
                kSuccess);
      EXPECT_EQ(bytes, frames * 34);
    }
    EXPECT_EQ(total, 900u / 64 * 34);
    HostSoundConversionFinish(converter, room.data(), &frames, &bytes);
    EXPECT_EQ(frames, 1u);
  }
}

// A packet of DV sound has more samples at 48 kHz than its layout says.
TEST_F(SoundConversion, StaysInsideTheRoomThatItAnnounced) {
  constexpr u32 frameBytes = 120000;
  Open(Sound('dvca', 2, 16), Sound('sowt', 2, 16));
  EXPECT_FALSE(Convert(Bytes(10 * frameBytes), frameBytes).empty());
}

TEST_F(SoundConversion, KnowsWhatNoComponentServes) {
  const SoundBufferRecord known = Sound('sowt', 1, 16), unknown = Sound('xxxx', 1, 16);
  EXPECT_EQ(HostSoundConversionOpen(&known, &unknown, &converter), -2004);
  EXPECT_EQ(HostSoundConversionOpen(&unknown, &known, &converter), -2004);
  for (const u16 sampleSize : {0, 64}) {
    const SoundBufferRecord impossible = Sound('twos', 1, sampleSize);
    EXPECT_EQ(HostSoundConversionOpen(&impossible, &known, &converter), kBadParameter);
  }
  PacketFormatInfo info{};
  EXPECT_EQ(HostSoundCompressionInfo(-1, 'xxxx', 1, 16, &info), -223);
  EXPECT_EQ(HostSoundCompressionInfo(-1, 'ima4', 2, 16, &info), kSuccess);
  EXPECT_EQ(info.bytesPerFrame, 68);
  EXPECT_EQ(HostSoundCompressionInfo(3, 0, 2, 8, &info), kSuccess);
  EXPECT_EQ(info.format, 'KOV3');
}

}  // namespace
