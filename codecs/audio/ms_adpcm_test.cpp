/*
 * Tests the reading of format records and the decoding of blocks, against small blocks worked out
 * by hand and against files that another encoder wrote. Records and blocks are built byte by byte,
 * so the field offsets and the order of header fields are tested along with the arithmetic.
 */
#include "codecs/audio/ms_adpcm.h"

#include <gtest/gtest.h>

#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"

namespace audio {
namespace {

using Bytes = std::vector<u8>;

Bytes FormatRecord(u16 channels, u16 blockBytes, u16 frames, u16 predictors) {
  // Bytes that are not set below are 1, not 0, and that includes the weights.
  Bytes record(22 + 4 * predictors, 1);
  StoreLittle(&record[2], channels);
  StoreLittle(&record[12], blockBytes);
  StoreLittle(&record[18], frames);
  StoreLittle(&record[20], predictors);
  return record;
}

TEST(MsAdpcm, ReadsOnlyBlocksThatCanBeDecoded) {
  // A mono block of 500 frames needs 7 + 498 / 2 = 256 bytes, a stereo one of 244 needs 14 + 242 =
  // 256. One byte less or one frame more is refused, as are 13 bytes for a stereo header of 14,
  // and a predictor more than the 32 there is room for.
  const struct {
    u16 channels, blockBytes, frames, predictors;
    bool accepted;
  } cases[] = {{1, 256, 500, 7, true},  {2, 256, 244, 7, true},  {1, 300, 500, 7, true},
               {1, 255, 500, 7, false}, {1, 256, 501, 7, false}, {2, 13, 2, 7, false},
               {0, 256, 500, 7, false}, {3, 256, 2, 7, false},   {1, 256, 0, 7, false},
               {1, 256, 1, 7, false},   {1, 256, 500, 32, true}, {1, 256, 500, 33, false}};
  for (const auto& c : cases) {
    MsAdpcmFormat format{};
    EXPECT_EQ(
        ReadMsAdpcmFormat(FormatRecord(c.channels, c.blockBytes, c.frames, c.predictors), format),
        c.accepted ? kSuccess : kBadSoundFormat)
        << "case " << &c - cases;
    // A refused record must leave the format untouched, here at zero.
    EXPECT_EQ(format.frames, c.accepted ? c.frames : 0);
  }
  const Bytes record = FormatRecord(1, 256, 500, 7);
  MsAdpcmFormat format{};
  // The first cut halves the predictor count, the second the last weight.
  EXPECT_EQ(ReadMsAdpcmFormat(std::span(record).first(21), format), kBadAtom);
  EXPECT_EQ(ReadMsAdpcmFormat(std::span(record).first(record.size() - 1), format), kBadAtom);
}

TEST(MsAdpcm, DecodesWhatAnotherEncoderWrote) {
  for (const u32 channels : {1u, 2u}) {
    SCOPED_TRACE(channels);
    const std::vector<i16> samples = LivelySound(20000, channels);
    SoundFileInMemory file;
    file.Write(sndfile::kWaveFile | sndfile::kMsAdpcm, channels, samples);
    const WaveParts wave = PartsOf(file.Bytes());
    MsAdpcmFormat format{};
    ASSERT_EQ(ReadMsAdpcmFormat(wave.format, format), kSuccess);

    Bytes pcm(wave.data.size() / format.bytes * format.frames * channels * 2);
    DecodeMsAdpcm(format, wave.data, 16, pcm);
    const std::vector<i16> decoded = SamplesOf(pcm), expected = file.Read(samples.size());
    ASSERT_EQ(expected.size(), samples.size());
    for (std::size_t i = 0; i < expected.size(); ++i) ASSERT_EQ(decoded[i], expected[i]) << i;
  }
}

// Blocks of 9 bytes, two of them padding; the second one names a predictor that does not exist.
TEST(MsAdpcm, ADamagedBlockIsSilenceAndTheNextIsFoundBehindThePadding) {
  // The weight of 256 / 256 repeats the last sample, and two frames leave no codes to decode.
  MsAdpcmFormat format{{1, 9, 2}, 1, {{{256, 0}}}};
  const Bytes blocks{0, 16, 0, 1, 2, 3, 4, 99, 99,  //
                     1, 16, 0, 1, 2, 3, 4, 99, 99,  //
                     0, 16, 0, 5, 6, 7, 8, 99, 99};
  // Filled beforehand, so that silence has to be written to pass.
  Bytes pcm(12, 0xEE);
  DecodeMsAdpcm(format, blocks, 16, pcm);
  EXPECT_EQ(pcm, (Bytes{3, 4, 1, 2, 0, 0, 0, 0, 7, 8, 5, 6}));
  Bytes pcm8(6, 0xEE);
  DecodeMsAdpcm(format, blocks, 8, pcm8);
  EXPECT_EQ(pcm8, (Bytes{0x84, 0x82, 0x80, 0x80, 0x88, 0x86}));
}

TEST(MsAdpcm, CodesMoveThePredictionByTheStepBeforeItAdapts) {
  // Code 8 is -8 times the step of 16; then 0 at the new step, 48, which falls to 43.
  MsAdpcmFormat format{{1, 8, 4}, 1, {{{256, 0}}}};
  // The last byte holds code 8, then code 1: 0 - 8 * 16 = -128, and -128 + 1 * 48 = -80.
  const Bytes block{0, 16, 0, 0, 0, 0, 0, 0x81};
  Bytes pcm(8);
  DecodeMsAdpcm(format, block, 16, pcm);
  EXPECT_EQ(SamplesOf(pcm), (std::vector<i16>{0, 0, -128, -128 + 48}));
}

}  // namespace
}  // namespace audio
