/*
 * Pins the arithmetic of FrameBudget for a picture of 320 by 240, and the cut and starting quality
 * that RateMemory derives from the frames noted before.
 */
#include "codecs/vq/rate_control.h"

#include <gtest/gtest.h>

namespace vq {
namespace {

TEST(VqRate, TheBudgetOfAFrame) {
  const auto rate = [](i32 bytes, i32 overrun, u32 keyFrameRate, bool first = false,
                       u32 duration = 100) {
    return SizeWish{.rate = DataRate{bytes, overrun, duration, keyFrameRate, first}};
  };
  // An overrun of -99000 keeps the excess below 0, so those rows show the bare share: 102400 bytes
  // a second for 100 ms is 10240, and 90 % of it 9216. In the last row the product of rate and
  // duration still just fits 64 bits, and the clamp cuts the result.
  const struct {
    SizeWish wish;
    FrameType type;
    i32 bytes;
  } cases[] = {
      {{.quality = 0}, kKeyFrame, 6336},
      {{.quality = 512}, kKeyFrame, 13'952},
      {{.quality = 512}, kInterFrame, 9766},
      {rate(102'400, -99'000, 24), kInterFrame, 9216},
      {rate(102'400, 0, 24), kInterFrame, 9216 - 1843},
      {rate(102'900, 284, 24), kInterFrame, 9216 - 2000},
      {rate(102'400, -99'000, 24), kKeyFrame, 25'600},
      {rate(102'400, -99'000, 1), kKeyFrame, 10'240},
      {rate(102'400, -99'000, 1, true), kKeyFrame, 30'720},
      {rate(1024, -99'000, 24, true), kKeyFrame, 320 * 240 / 4},
      {rate(1024, 0, 24), kInterFrame, 1024},
      {rate(3 << 20, 0, 1, false, 1000), kKeyFrame, 2'516'583},
      {rate(INT32_MAX, INT32_MAX, 24, false, UINT32_MAX), kKeyFrame, INT32_MAX},
  };
  for (const auto& [wish, type, bytes] : cases)
    EXPECT_EQ(FrameBudget(wish, 320 * 240, type), bytes);
}

TEST(VqRate, ACutIsALeapThatCountsMoreLongAfterAKeyFrame) {
  // Without a rate the period is 24. The quiet frames set the change to 10, so 211 is a leap of
  // 201. With no frame before it, even 2000 counts as no leap.
  const auto isCut = [](int quietFrames, i64 change) {
    RateMemory memory;
    for (int i = 0; i < quietFrames; ++i) memory.NoteInterFrame(0, 10, {});
    return memory.NoteInterFrame(0, change, {});
  };
  EXPECT_FALSE(isCut(0, 2000));
  EXPECT_FALSE(isCut(12, 210));
  EXPECT_TRUE(isCut(12, 211));
  EXPECT_TRUE(isCut(36, 111));
}

TEST(VqRate, OnlyAKeyFrameAfterInterFramesBeginsAtTheirQuality) {
  const SizeWish wish{.rate = DataRate{50'000, 0, 100, 1, false}};
  RateMemory memory;
  EXPECT_EQ(memory.StartOf(kKeyFrame, wish).spatial, 1024);
  memory.NoteKeyFrame(100);
  EXPECT_EQ(memory.StartOf(kKeyFrame, wish).spatial, 1024);
  // Averaged with the key frame's 100, this gives the 300 below.
  memory.NoteInterFrame(500, 0, wish);
  EXPECT_EQ(memory.StartOf(kKeyFrame, wish).spatial, 300);
  EXPECT_EQ(memory.StartOf(kInterFrame, wish).spatial, 1024);
  EXPECT_EQ(memory.StartOf(kKeyFrame, {.quality = 512}).spatial, 1024);
}

}  // namespace
}  // namespace vq
