/*
 * Checks DecodeAudio on single frames, against libdv where a second opinion helps and against
 * packs written by hand where a frame has to be damaged or unusual. Frames from libdv's encoder
 * carry known samples, which must come back exactly or, at another rate, at the right time. Noise
 * frames fill the sample bytes at random and let a test choose the pack's fields; libdv's decoder
 * or the pack's own numbers then give the expected result.
 */
#include "codecs/dv/audio_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <vector>

#include "codecs/dv/libdv_testing.h"
#include "support/byte_order.h"
#include "support/numbers.h"

namespace dv {
namespace {

using Samples = std::array<i16, 2 * kMostAudioSamples>;

// A frame of noise, with source and source control packs where recorders put them.
std::vector<u8> NoiseFrame(System system, int extraSamples, u8 stype, u8 rateAndQuantisation) {
  std::vector<u8> frame = FrameWithoutSound(system);
  // This bit names the system in the pack; with the wrong one the pack would be passed over.
  const u8 fields = system == System::k625x50 ? 0x20 : 0;
  // The second byte's low six bits add to the fewest samples of a frame. The last byte holds the
  // rate in bits 3 to 5 and the quantisation in the low three: 0xD1 is rate 2, 32 kHz, with
  // quantisation 1, 12 bits, and 0xC0 is 48 kHz with 16 bits.
  const u8 source[] = {0x50, static_cast<u8>(0x40 | extraSamples), 0x10,
                       static_cast<u8>(0xC0 | fields | stype), rateAndQuantisation};
  const u8 control[] = {0x51, 0x33, 0xCF, 0xA0, 0xFF};
  // A fixed seed gives the same noise in every run.
  std::mt19937 random(5);
  for (int sequence = 0; sequence < SequenceCount(system); ++sequence) {
    for (int block = 0; block < kAudioBlocks; ++block) {
      u8* const bytes = &frame[sequence * kSequenceBytes + AudioBlock(block)];
      // The samples follow 3 bytes of block id and 5 of pack. No byte is 0, so no 16-bit sample is
      // 0 or 0x8000, the code of a missing one; tests can therefore tell sound from silence by one
      // sample.
      std::generate_n(bytes + 8, 72, [&] { return static_cast<u8>(random() % 255 + 1); });
    }
    // Even sequences have the source pack in block 3, odd ones in block 0.
    const int first = sequence % 2 == 0 ? 3 : 0;
    u8* const bytes = &frame[sequence * kSequenceBytes + kBlockIdBytes];
    std::ranges::copy(source, bytes + AudioBlock(first));
    std::ranges::copy(control, bytes + AudioBlock(first + 1));
  }
  return frame;
}

TEST(DvAudioDecoder, GivesBackWhatAnotherEncoderStored) {
  std::mt19937 random(1);
  for (const System system : {System::k525x60, System::k625x50})
    for (const int rate : {48000, 44100, 32000}) {
      std::vector<i16> left(kMostAudioSamples), right(kMostAudioSamples);
      // Gives -32767 to 32767. -32768 is left out because it marks a missing sample and would not
      // come back.
      for (i16& sample : left) sample = static_cast<i16>(random() % 65535 - 32767);
      for (i16& sample : right) sample = static_cast<i16>(random() % 65535 - 32767);
      std::vector<u8> frame = FrameWithoutSound(system);
      const int stored = LibdvEncoder(system).EncodeAudio(left, right, rate, frame);

      Samples stereo;
      const auto decoded = DecodeAudio(frame, rate, stereo);
      ASSERT_TRUE(decoded);
      ASSERT_EQ(decoded->samples, stored);
      EXPECT_EQ(decoded->bytes, frame.size());
      for (int i = 0; i < stored; ++i) {
        ASSERT_EQ(stereo[2 * i], left[i]) << i;
        ASSERT_EQ(stereo[2 * i + 1], right[i]) << i;
      }
    }
}

// As behind a change of tape or camera. A ramp shows each sample's place, also from frame to frame.
TEST(DvAudioDecoder, SoundOfAnotherRateLastsAsLongAtTheGivenOne) {
  for (const System system : {System::k525x60, System::k625x50})
    for (const int own : {48000, 44100, 32000})
      for (const int given : {48000, 44100, 32000}) {
        SCOPED_TRACE(testing::Message() << own << " at " << given);
        std::vector<u8> frame = FrameWithoutSound(system);
        Samples stereo;
        // A frame without a pack gives silence of the nominal length at the given rate, which is
        // the count expected of converted frames too.
        const int nominal = DecodeAudio(frame, given, stereo)->samples;
        LibdvEncoder encoder(system);
        std::optional<DecodedAudio> decoded;
        int stored = 0, heard = 0;
        // The second frame shows whether the place and the last samples are carried over the
        // border.
        for (int number = 0; number < 2; ++number) {
          std::vector<i16> up(kMostAudioSamples), down(kMostAudioSamples);
          // A sample is 8 times its place since the first frame, so places between two samples
          // show as well. Two frames stay below 32767.
          for (int i = 0; i < kMostAudioSamples; ++i)
            down[i] = -(up[i] = static_cast<i16>(8 * (stored + i)));
          const int samples = encoder.EncodeAudio(up, down, own, frame);
          stored += samples;
          // 46034 is nearest to 44.1 kHz but not equal to it, so nothing is converted. The result
          // is not kept, which leaves the chain of frames as it was.
          EXPECT_EQ(DecodeAudio(frame, 46034, stereo)->samples, samples) << "no rate of a tape";
          decoded = DecodeAudio(frame, given, stereo, decoded);
          EXPECT_EQ(decoded->nominal, nominal);
          for (int i = 0; i < decoded->samples; ++i, ++heard) {
            // Sample number heard at the given rate lies at heard * own / given on the tape: from
            // 32 to 48 kHz, sample 3 falls on place 2 and has the value 16. Rounding may cost up
            // to 1.
            ASSERT_NEAR(stereo[2 * i], 8.0 * heard * own / given, 1) << heard;
            ASSERT_NEAR(stereo[2 * i + 1], -stereo[2 * i], 1) << heard;
          }
        }
        EXPECT_NEAR(heard, f64(stored) * given / own, 2);
      }
}

TEST(DvAudioDecoder, MixesTheTwoPairsOf12BitSound) {
  const std::vector<u8> frame = NoiseFrame(System::k525x60, 16, 0, 0xD1);
  Samples stereo;
  const auto decoded = DecodeAudio(frame, 32000, stereo);
  ASSERT_TRUE(decoded);
  const auto channels = LibdvDecoder().DecodeAudio(frame);
  // libdv gives four channels, of which 0 and 1 are the first pair, 2 and 3 the second.
  for (int i = 0; i < decoded->samples; ++i)
    for (int side = 0; side < 2; ++side)
      ASSERT_EQ(stereo[2 * i + side], Saturate<i16>(channels[side][i] + channels[side + 2][i]));
}

// Where only one pair was recorded, the bytes of the other are all set.
TEST(DvAudioDecoder, ASecondPairThatWasNotRecordedAddsNothing) {
  for (const System system : {System::k525x60, System::k625x50}) {
    std::vector<u8> frame = NoiseFrame(system, 16, 0, 0xD1);
    const std::size_t half = frame.size() / 2;
    // The second pair lies half a frame behind the first.
    for (const u32 place : AudioPlaces(system)) std::fill_n(&frame[place + half], 72, u8{0xFF});
    Samples stereo;
    const int samples = DecodeAudio(frame, 32000, stereo)->samples;
    const auto channels = LibdvDecoder().DecodeAudio(frame);
    for (int i = 0; i < samples; ++i)
      for (int side = 0; side < 2; ++side) ASSERT_EQ(stereo[2 * i + side], channels[side][i]);

    // A single byte other than 0xFF, here the last one of a block, makes the second pair count.
    // The codes behind sample 0 are still 0xFFF, which is -1, and now they are added.
    frame[AudioPlaces(system)[5] + half + 71] = 0;
    EXPECT_EQ(DecodeAudio(frame, 32000, stereo)->samples, samples);
    EXPECT_EQ(stereo[0], channels[0][0] - 1) << "a quiet pair is a pair";
  }
}

TEST(DvAudioDecoder, MissingSamplesRepeatTheOneBefore) {
  // 1896 samples and 24 more make the 1920 expected below.
  std::vector<u8> frame = NoiseFrame(System::k625x50, 24, 0, 0xC0);
  const std::span<const u32> places = AudioPlaces(System::k625x50);
  // The first samples go one to each block, so sample t begins block t. Only the left channel is
  // changed; sample 0 has none before it and becomes 0.
  for (const int t : {0, 7}) StoreBig<u16>(&frame[places[t]], 0x8000);
  Samples stereo;
  EXPECT_EQ(DecodeAudio(frame, 48000, stereo)->samples, 1920);
  EXPECT_EQ(stereo[0], 0);
  EXPECT_NE(stereo[1], 0);
  EXPECT_EQ(stereo[2 * 7], stereo[2 * 6]);
}

TEST(DvAudioDecoder, DamagedPacksGiveSilenceOfTheFramesLength) {
  struct Case {
    const char* what;
    std::vector<u8> frame;
    int samples;
    std::size_t bytes;
  };
  std::vector<u8> otherSystem = FrameWithoutSound(System::k525x60);
  // 0xE0 has the bit of 625x50 set in a 525x60 frame, so this pack is not taken.
  std::ranges::copy(std::array<u8, 5>{0x50, 0x54, 0x10, 0xE0, 0xC0},
                    &otherSystem[AudioBlock(3) + 3]);
  std::vector<u8> tooLate = FrameWithoutSound(System::k625x50);
  // Only the first ten sequences are searched for a pack, and this one is in the eleventh.
  tooLate[10 * kSequenceBytes + AudioBlock(3) + 3] = 0x50;
  // 0xD8 holds rate number 3, which no rate has, so the nominal length is used. 0xC3 holds a known
  // rate but quantisation 3: the length is the pack's 1896 + 24, and nothing is unpacked.
  for (const Case& c : {
           Case{"no pack", FrameWithoutSound(System::k525x60), 1602, 120000},
           Case{"other system", otherSystem, 1602, 120000},
           Case{"pack in sequence 10", tooLate, 1920, 144000},
           Case{"unknown rate", NoiseFrame(System::k625x50, 0, 0, 0xD8), 1920, 144000},
           Case{"unknown quantisation", NoiseFrame(System::k625x50, 24, 0, 0xC3), 1920, 144000},
       }) {
    Samples stereo;
    const auto decoded = DecodeAudio(c.frame, 48000, stereo);
    ASSERT_TRUE(decoded) << c.what;
    EXPECT_EQ(decoded->samples, c.samples) << c.what;
    EXPECT_EQ(decoded->bytes, c.bytes) << c.what;
    // The whole array is compared, also behind the samples, since DecodeAudio clears all of it
    // first.
    EXPECT_EQ(std::ranges::count(stereo, 0), std::ssize(stereo)) << c.what;
  }
  Samples stereo;
  EXPECT_EQ(DecodeAudio(FrameWithoutSound(System::k525x60), 44100, stereo)->samples, 1472);
  // A rate of 0 is nearest to 32 kHz.
  EXPECT_EQ(DecodeAudio(FrameWithoutSound(System::k625x50), 0, stereo)->samples, 1280);
}

TEST(DvAudioDecoder, OneDamagedHeaderAndPackDoNotMatter) {
  for (const System system : {System::k525x60, System::k625x50}) {
    std::vector<u8> frame = NoiseFrame(system, 0, 0, 0xC0);
    // Turns the first sequence's vote to the other system; the other nine outvote it.
    frame[3] ^= 0x80;
    // Turns the system bit in the first source pack, so the one in the next sequence has to serve.
    frame[AudioBlock(3) + 6] ^= 0x20;
    Samples stereo;
    const auto decoded = DecodeAudio(frame, 48000, stereo);
    ASSERT_TRUE(decoded);
    EXPECT_EQ(decoded->bytes, frame.size());
    EXPECT_NE(stereo[1], 0);
  }
}

TEST(DvAudioDecoder, StaysWithinTheFrame) {
  Samples stereo;
  // The most that 12-bit blocks hold, although the pack announces more.
  const std::vector<u8> frame = NoiseFrame(System::k525x60, 63, 2, 0xC1);
  const auto decoded = DecodeAudio(frame, 48000, stereo);
  // 72 bytes hold 24 samples of 3 bytes in each of 45 blocks, 1080 in all, while the pack
  // announces 1580 + 63 = 1643.
  EXPECT_EQ(decoded->samples, 24 * 45);
  EXPECT_EQ(decoded->bytes, 240000u) << "four channels take a second frame";

  // One byte less than a frame gives nothing, even though the sound might lie before the cut.
  EXPECT_FALSE(DecodeAudio(std::span(frame).first(frame.size() - 1), 48000, stereo));
  EXPECT_FALSE(DecodeAudio({}, 48000, stereo));
}

}  // namespace
}  // namespace dv
