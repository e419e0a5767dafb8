/*
 * Checks the parts of the stream engine against each other and against fixed bytes. The cadence is
 * compared with the true clock over a long run, sample codes are taken there and back, and frames
 * built by StreamOf are examined byte by byte or given to the readers.
 */
#include <gtest/gtest.h>

#include "codecs/dv/audio_codes.h"
#include "formats/dv/frame_reading.h"
#include "formats/dv/stream_testing.h"

// The engine of DV streams: cadences, and the packs of frames written and read.
namespace dv {
namespace {

using enum AudioRate;
using Bytes = std::vector<u8>;

Bytes PackAt(const Bytes& frame, int sequence, std::size_t (*place)(int)) {
  const auto pack = frame.begin() + sequence * kSequenceBytes + place(sequence);
  return {pack, pack + kPackBytes};
}

TEST(DvCadence, StaysWithTheClockOfTheSound) {
  for (const System system : {System::k525x60, System::k625x50})
    for (const AudioRate rate : {k48000, k44100, k32000})
      for (const bool locked : {false, true}) {
        // The exact samples of a frame, which need not be whole: 48 kHz gives 1601.6 with 525
        // lines and 1920 with 625.
        const f64 mean = HertzOf(rate) * (system == System::k525x60 ? 1.001 / 30 : 0.04);
        Cadence cadence({rate, locked}, system);
        f64 ahead = 0;
        // About an hour with 525 lines and 72 minutes with 625, so that even a tiny error per
        // frame adds up to more than the 5 samples allowed.
        for (int frame = 0; frame < 108000; ++frame) {
          ahead += cadence.Next() - mean;
          ASSERT_LT(std::abs(ahead), 5) << HertzOf(rate) << " Hz, frame " << frame;
        }
      }
}

TEST(DvCadence, TheLeapSampleComesWithFrame301) {
  Cadence cadence({k44100, true}, System::k525x60);
  // 15 frames last 22072.05 samples at 44.1 kHz, so a repeated cycle of 22072 falls behind by one
  // sample in 300 frames. The leap sample makes up for it, at index 300 and again 301 frames
  // later.
  for (int frame = 0; frame < 602; ++frame)
    ASSERT_EQ(cadence.Next(), cadence.Cycle()[frame % 15] + (frame == 300 || frame == 601));
}

TEST(DvSoundCodes, TwelveBitsRoundTowardZeroAndAvoidTheMissingMark) {
  // Up to 511 the code is the sample itself; from 512 to 1023 two samples share one, so 1023 is
  // 0x200 + 511 / 2 = 0x2FF. The lowest samples stop at 0x801, short of the mark for a missing
  // one.
  for (const auto& [sample, code] : {std::pair(511, 0x1FF),
                                     {512, 0x200},
                                     {1023, 0x2FF},
                                     {32767, 0x7FF},
                                     {-1, 0xFFF},
                                     {-32704, 0x801},
                                     {-32768, 0x801}})
    EXPECT_EQ(TwelveBitCode(static_cast<i16>(sample)), code) << sample;
  // Every other code must survive decoding and encoding, so sound that is already 12 bits wide
  // loses nothing more.
  for (int code = 0; code < 0x1000; ++code)
    if (code != kMissingTwelveBits) {
      ASSERT_EQ(TwelveBitCode(static_cast<i16>(SampleOfTwelveBits(code))), code);
    }
  EXPECT_EQ(SixteenBitCode(-32768), -32767);
}

TEST(DvFrames, GetThePacksOfTheirSound) {
  constexpr StreamKind kPro525{kProfessional, System::k525x60, {}};
  constexpr StreamKind kFifty625{kProfessional50, System::k625x50, {}};
  // The expected bytes follow from the counts: 1764 pairs are 22 above a minimum of 1742, so the
  // size byte is 0x40 + 0x16 = 0x56. Sequences 5 and 6 lie on either side of the middle of a
  // 625-line frame, where 12-bit sound changes from recorded to not recorded. Sequence 23 is in
  // the second channel and shows the mirrored packs.
  const struct {
    StreamKind kind;
    SoundKind sound;
    u32 pairs;
    int sequence;
    Bytes source, control;
  } cases[] = {
      {k525, {k48000, true}, 1600, 0, {0x50, 0x54, 0, 0xC0, 0xC0}, {0x51, 3, 0xCF, 0xA0, 0xFF}},
      {kPro525, {k48000, false}, 1602, 5, {0x50, 0xD6, 1, 0xC0, 0xC0}, {0x51, 3, 0xCF, 0xF8, 0xFF}},
      {k625, {k32000, true}, 1280, 5, {0x50, 0x50, 0x30, 0xE0, 0xD1}, {0x51, 3, 0xCF, 0xA0, 0xFF}},
      {k625, {k32000, true}, 1280, 6, {0x50, 0x50, 0x30, 0xE0, 0xD1}, {0x51, 3, 0xFF, 0xA0, 0xFF}},
      {kFifty625,
       {k44100, true},
       1764,
       23,
       {0x50, 0x56, 1, 0xE2, 0xC8},
       {0x51, 3, 0xCF, 0xE4, 0xFF}},
      {k525, {}, 0, 1, Bytes(5, 0xFF), Bytes(5, 0xFF)},
  };
  for (const auto& given : cases) {
    const Bytes frame = StreamOf(given.kind, given.sound, {given.pairs});
    EXPECT_EQ(PackAt(frame, given.sequence, AudioSourcePack), given.source);
    EXPECT_EQ(PackAt(frame, given.sequence, AudioControlPack), given.control);
    if (given.kind.HasTwoChannels()) {
      // The offset skips the whole first channel, then the block's id and pack, and so meets the
      // first sample byte.
      EXPECT_EQ(frame[FrameBytes(given.kind.system) + AudioBlock(8) + 8], 0) << "silence";
    }
  }
}

TEST(DvFrames, TellTheirKind) {
  for (const auto& [kind, codec, size] :
       {std::tuple(k525, 'dvc ', 120000u),
        {{kConsumer, System::k625x50, {.progressive = false, .wide = true}}, 'dvcp', 144000},
        {{kProfessional, System::k625x50, {.progressive = true, .wide = false}}, 'dvpp', 144000},
        {{kProfessional50, System::k525x60, {}}, 'dv5n', 240000}}) {
    Bytes frame = StreamOf(kind, {}, {0});
    // The pack is lost in the first sequence only, so the reader has to go on to the next one for
    // the shape and interlace.
    frame[VauxControlPack(0)] = 0xFF;  // a drop-out
    const StreamKind read = ReadStreamKind(frame);
    EXPECT_EQ(read.CodecType(), FourCC(codec));
    EXPECT_EQ(read.FrameSize(), size);
    EXPECT_EQ(read.picture.wide, kind.picture.wide);
    EXPECT_EQ(read.picture.progressive, kind.picture.progressive);
    // So few bytes hold no video pack, which leaves only the header to tell the system.
    EXPECT_EQ(ReadStreamKind(std::span(frame).first(100)).system, kind.system) << "by its header";
  }
}

TEST(DvFrames, AreFoundOnlyWithTheirFirstAudioBlock) {
  Bytes data = FrameWithoutSound(System::k525x60);
  // One byte in, the first sequence no longer has its beginning, and the others carry numbers
  // other than 0.
  EXPECT_EQ(FindFrame(std::span(data).subspan(1)), std::nullopt) << "later sequences begin none";
  data.insert(data.begin(), 1000, 0);
  // Behind the 1000 zeros the head takes 481 bytes: six blocks of 80 and the first byte of the
  // audio block. One byte less must not do.
  EXPECT_EQ(FindFrame(std::span(data).first(1481)), 1000u);
  EXPECT_EQ(FindFrame(std::span(data).first(1480)), std::nullopt);
}

}  // namespace
}  // namespace dv
