/*
 * Counts pictures of chosen sizes into a buffer and checks its targets and refusals against sums
 * worked out by hand. The tests go from the start-up credit through the moment that fixes the
 * buffer's size to overflow and recovery.
 */
#include "codecs/macroblocks/rate_buffer.h"

#include <gtest/gtest.h>

namespace macroblocks {
namespace {

constexpr DataRate kRate{8000, 0.125};  // 1000 bits a frame
constexpr int kSamples = 25344;

TEST(RateBuffer, StartsUpOnThreeSecondsOfCredit) {
  RateBuffer buffer;
  EXPECT_EQ(buffer.Target(kRate, false, kSamples), 1000);
  // The credit gives 3 / (3 x 0.125) = 8 frames' shares.
  EXPECT_EQ(buffer.Target(kRate, true, kSamples), 8000);
  EXPECT_EQ(buffer.Target(kRate, true, 375), 3000);  // 8 bits a sample
  EXPECT_TRUE(buffer.Accepts(kRate, 15999, 8000));
  EXPECT_FALSE(buffer.Accepts(kRate, 16000, 8000));

  RateBuffer fast = buffer;
  // 250 bits take 1/32 s to send, so 2.625 s of credit remain, or 7 shares. Fast mode charges the
  // whole 1/8 s: 1.5 s remain, or 4 shares.
  for (int frame = 0; frame < 12; ++frame) {
    buffer.Count(kRate, 250, false);
    fast.Count(kRate, 250, true);
  }
  EXPECT_EQ(buffer.Target(kRate, true, kSamples), 7000);
  EXPECT_EQ(fast.Target(kRate, true, kSamples), 4000);

  RateBuffer refusing;
  for (int frame = 0; frame < 12; ++frame) refusing.Count(kRate, 250, false, true);
  EXPECT_EQ(refusing.Target(kRate, true, kSamples), 4000);
}

TEST(RateBuffer, ThenKeepsABufferOfAsManyFramesFromOverflowing) {
  RateBuffer buffer;
  // Nine pictures use 2.25 s. The tenth needs 1.25 s where 0.75 s are left, which ends start-up
  // with 10 frames of room and the missing 0.5 s as fullness.
  for (int frame = 0; frame < 10; ++frame) buffer.Count(kRate, frame < 9 ? 2000 : 10000, false);
  // 4000 of 10000 bits
  EXPECT_EQ(buffer.Target(kRate, false, kSamples), 950);
  EXPECT_EQ(buffer.Target(kRate, true, kSamples), 2 * 950);
  EXPECT_TRUE(buffer.Accepts(kRate, 6999, 950));
  EXPECT_FALSE(buffer.Accepts(kRate, 7000, 950));

  // Fullness goes to 11000, which leaves room for 0 bits; the empty frame after it frees 1000,
  // enough for a target of 875.
  buffer.Count(kRate, 8000, false);
  EXPECT_FALSE(buffer.HasRoom(kRate));
  buffer.Count(kRate, 0, false);
  EXPECT_TRUE(buffer.HasRoom(kRate));

  // Fullness falls to -4000 here, but stops at 0 in fast mode.
  RateBuffer fast = buffer;
  for (int frame = 0; frame < 14; ++frame) {
    buffer.Count(kRate, 0, false);
    fast.Count(kRate, 0, true);
  }
  EXPECT_EQ(buffer.Target(kRate, false, kSamples), 1500);
  EXPECT_EQ(fast.Target(kRate, false, kSamples), 1100);
}

TEST(RateBuffer, HasRoomForAFrameOfSecondsHoweverManyBitsAreSavedUp) {
  for (const int emptyFrames : {0, 1, 100}) {
    RateBuffer buffer;
    for (const int bits : {24000, 8}) buffer.Count(kRate, bits, false);  // a buffer of two frames
    for (int frame = 0; frame < emptyFrames; ++frame) buffer.Count(kRate, 0, false);
    // With no empty frame the target is 70144 bits and the room 65992; the limit to one share of
    // 64000 is what lets the frame through.
    EXPECT_TRUE(buffer.HasRoom({8000, 8})) << emptyFrames;
  }
}

TEST(RateBuffer, StartUpAcceptsAPredictedPictureThatItsCreditHolds) {
  RateBuffer buffer;
  // This leaves 1.75 s, or 14000 bits. An intra target is 5 shares, so its limit is 10000.
  buffer.Count(kRate, 10000, false);
  const f64 predicted = buffer.Target(kRate, false, kSamples);
  EXPECT_TRUE(buffer.Accepts(kRate, 13999, predicted));
  EXPECT_FALSE(buffer.Accepts(kRate, 14000, predicted));
  EXPECT_FALSE(buffer.Accepts(kRate, 13999, buffer.Target(kRate, true, kSamples)));
}

TEST(RateBuffer, AcceptsAndPaysOffWhatWaitingDoesNotMakeFit) {
  for (const bool fast : {false, true}) {
    RateBuffer buffer;
    for (const int bits : {24000, 1000, 0}) buffer.Count(kRate, bits, fast);
    EXPECT_FALSE(buffer.Accepts(kRate, 30000, 1000));
    // An empty buffer that still refuses a picture has nothing to gain from waiting, so the next
    // one may overflow it.
    buffer.Count(kRate, 0, fast, true);
    EXPECT_TRUE(buffer.Accepts(kRate, 30000, 1000));
    buffer.Count(kRate, 30000, fast);
    int waited = 0;
    // These refusals come with a fullness above 0, so they give no new leave to overflow.
    for (; !buffer.HasRoom(kRate) && waited < 99; ++waited) buffer.Count(kRate, 0, fast, true);
    EXPECT_NEAR(waited, 28, 2);
    EXPECT_FALSE(buffer.Accepts(kRate, 3000, 1000));
  }
}

}  // namespace
}  // namespace macroblocks
