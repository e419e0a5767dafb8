/*
 * Holds the 'ima4' encoder and the WAVE decoder to known bytes, to rules about their state, and to
 * a second codec that works on sound files in memory. Packets are wrapped into an AIFF-C file for
 * that codec to read, and WAVE files that it writes are taken apart for the decoder here. The
 * encoder changes the state it is given, so a test that wants a fresh start sets it again before
 * the next call.
 */
#include "codecs/audio/ima_adpcm.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"

namespace audio {
namespace {

using Bytes = std::vector<u8>;

Bytes Encode(const std::vector<i16>& samples, std::span<ImaChannel> channels) {
  // Samples of all channels count together: 1280 interleaved stereo samples make 20 packets, or
  // 680 bytes. A remainder short of 64 samples adds none.
  Bytes packets(samples.size() / kIma4Frames * kIma4Bytes);
  EncodeIma4(BytesOf(samples), channels, packets);
  return packets;
}

TEST(Ima4, EncodesAKnownSound) {
  std::vector<i16> samples(128);
  for (i32 i = 0; i < 128; ++i) samples[i] = static_cast<i16>(200 * i - 6400);
  ImaChannel channel;
  EXPECT_EQ(Encode(samples, {&channel, 1}),
            FromHex("0000ffffffef00080010000001111012212232433224433343333443333443333443"
                    "18243334244332343334433334433334433334244332344233433334433334433334"));
  ImaChannel channels[2];
  const Bytes packets = Encode(SawsInNoise(12800), channels);
  EXPECT_EQ(crc32(0, packets.data(), static_cast<uInt>(packets.size())), 0x4b3a29feu);
}

TEST(Ima4, StartsFromTheStateThatItIsGiven) {
  // A packet begins with the upper nine bits of the predictor and, in the lower seven, the step
  // index: -1 and 5 give 0xFF80 | 5, sent as FF 85. The second look needs the state set anew
  // because the first call has moved it.
  ImaChannel channel{-1, 5};
  EXPECT_EQ(Encode(std::vector<i16>(64, -1), {&channel, 1})[0], 0xFF);
  channel = {-1, 5};
  EXPECT_EQ(Encode(std::vector<i16>(64, -1), {&channel, 1})[1], 0x85);
  channel = {};
  // At step 7, code 0 moves the predictor by 7 >> 3 = 0, so silence leaves every byte at zero.
  EXPECT_EQ(Encode(std::vector<i16>(64, 0), {&channel, 1}), Bytes(kIma4Bytes, 0));
}

TEST(Ima4, StereoPacketsAreThoseOfEachChannelInTurn) {
  const std::vector<i16> stereo = LivelySound(640, 2);
  ImaChannel both[2];
  const Bytes packets = Encode(stereo, both);
  for (u32 c = 0; c < 2; ++c) {
    std::vector<i16> one;
    for (std::size_t i = c; i < stereo.size(); i += 2) one.push_back(stereo[i]);
    ImaChannel channel;
    const Bytes expected = Encode(one, {&channel, 1});
    for (u32 packet = 0; packet < 10; ++packet)
      for (u32 i = 0; i < kIma4Bytes; ++i)
        ASSERT_EQ(packets[(packet * 2 + c) * kIma4Bytes + i], expected[packet * kIma4Bytes + i]);
  }
}

void AppendBig(Bytes& bytes, u32 value, u32 count) {
  for (u32 i = count; i-- > 0;) bytes.push_back(static_cast<u8>(value >> 8 * i));
}

Bytes AifcFile(const Bytes& packets) {
  Bytes file = FromHex("464f524d00000000414946434656455200000004a2805140434f4d4d00000018");
  AppendBig(file, 1, 2);  // channels
  AppendBig(file, static_cast<u32>(packets.size() / kIma4Bytes), 4);
  AppendBig(file, 16, 2);
  const Bytes rest = FromHex("400ebb80000000000000696d6134000053534e44");  // 48000 Hz, 'ima4'
  file.insert(file.end(), rest.begin(), rest.end());
  // The length of the sound chunk takes in the two zero words that follow it, hence the 8.
  AppendBig(file, static_cast<u32>(packets.size() + 8), 4);
  AppendBig(file, 0, 4);
  AppendBig(file, 0, 4);
  file.insert(file.end(), packets.begin(), packets.end());
  StoreBig(&file[4], static_cast<u32>(file.size() - 8));
  return file;
}

// Another decoder must arrive where the encoder is at each packet's end, less the seven bits of
// predictor that the packet's header leaves out.
TEST(Ima4, AnotherDecoderFollowsTheEncoder) {
  const std::vector<i16> samples = LivelySound(64 * 200, 1);
  ImaChannel channel;
  Bytes packets;
  std::vector<i32> ends;
  for (u32 packet = 0; packet < 200; ++packet) {
    // Taken before the call, which moves the predictor. From 1000 a decoder starts at 896, 104 too
    // low, and is still that far behind at the packet's end.
    const i32 lost = channel.predictor & 0x7F;
    const auto from = samples.begin() + packet * 64;
    const Bytes coded = Encode({from, from + 64}, {&channel, 1});
    packets.insert(packets.end(), coded.begin(), coded.end());
    ends.push_back(channel.predictor - lost);
  }
  const std::vector<i16> decoded = SoundFileInMemory(AifcFile(packets)).Read(samples.size());
  ASSERT_EQ(decoded.size(), samples.size());
  for (u32 packet = 0; packet < 200; ++packet) ASSERT_EQ(decoded[packet * 64 + 63], ends[packet]);
}

Bytes FormatRecord(u16 channels, u16 blockBytes, u16 bitsPerSample) {
  Bytes record(18);
  StoreLittle(&record[0], u16{0x11});
  StoreLittle(&record[2], channels);
  StoreLittle(&record[12], blockBytes);
  StoreLittle(&record[14], bitsPerSample);
  return record;
}

TEST(WaveIma, ReadsOnlyBlocksThatCanBeDecoded) {
  // A mono block has a header of 4 bytes that holds the first sample, so 1024 bytes make 1 + 1020
  // * 2 = 2041 frames; in stereo 256 make 1 + 248 = 249. Stereo codes come in pairs of four-byte
  // words, which the 12 bytes behind the header of a 20-byte block do not fill evenly.
  const struct {
    u16 channels, blockBytes, bits;
    u32 frames;  // 0 = refused
  } cases[] = {{1, 1024, 4, 2041}, {2, 256, 4, 249}, {1, 4, 4, 1},   {1, 3, 4, 0},   {2, 7, 4, 0},
               {2, 20, 4, 0},      {0, 256, 4, 0},   {3, 256, 4, 0}, {1, 1024, 3, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.blockBytes);
    BlockLayout layout{};
    const Status status = ReadWaveImaFormat(FormatRecord(c.channels, c.blockBytes, c.bits), layout);
    EXPECT_EQ(status, c.frames ? kSuccess : kBadSoundFormat);
    EXPECT_EQ(layout.frames, c.frames);
  }
  BlockLayout layout{};
  const Bytes record = FormatRecord(1, 1024, 4);
  // Fifteen bytes cut the bits per sample, at 14 and 15, in half.
  EXPECT_EQ(ReadWaveImaFormat(std::span(record).first(15), layout), kBadAtom);
}

TEST(WaveIma, DecodesWhatAnotherEncoderWrote) {
  for (const u32 channels : {1u, 2u}) {
    SCOPED_TRACE(channels);
    const std::vector<i16> samples = LivelySound(20000, channels);
    SoundFileInMemory file;
    file.Write(sndfile::kWaveFile | sndfile::kImaAdpcm, channels, samples);
    const WaveParts wave = PartsOf(file.Bytes());
    BlockLayout layout{};
    ASSERT_EQ(ReadWaveImaFormat(wave.format, layout), kSuccess);

    const std::size_t blocks = wave.data.size() / layout.bytes;
    Bytes pcm(blocks * layout.frames * channels * 2), pcm8(pcm.size() / 2);
    DecodeWaveIma(layout, wave.data, 16, pcm);
    DecodeWaveIma(layout, wave.data, 8, pcm8);
    const std::vector<i16> decoded = SamplesOf(pcm), expected = file.Read(samples.size());
    ASSERT_EQ(expected.size(), samples.size());
    // Compared only as far as the sound went, since the last block may be filled up beyond it.
    // Eight-bit samples are the upper byte made unsigned: 1000 gives 3 + 128 = 131.
    for (std::size_t i = 0; i < expected.size(); ++i) {
      ASSERT_EQ(decoded[i], expected[i]) << i;
      ASSERT_EQ(pcm8[i], (expected[i] >> 8) + 128) << i;
    }
  }
}

TEST(WaveIma, AStepIndexBeyondTheTableIsItsLast) {
  const BlockLayout layout{1, 5, 3};
  Bytes beyond{0, 0, 120, 0, 0x17}, last{0, 0, 88, 0, 0x17}, a(6), b(6);
  DecodeWaveIma(layout, beyond, 16, a);
  DecodeWaveIma(layout, last, 16, b);
  EXPECT_EQ(a, b);
}

}  // namespace
}  // namespace audio
