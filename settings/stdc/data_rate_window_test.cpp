/*
 * Tests that a DataRateWindow tells the bytes of the last second, starting as if that second had
 * been filled at the given rate and letting new frames push out its oldest part.
 */
#include "settings/stdc/data_rate_window.h"

#include <gtest/gtest.h>

using stdc::DataRateWindow;

TEST(DataRateWindow, TakesTheSpanOfANewFrameFromTheOldestOne) {
  DataRateWindow window(92160);
  window.Add(100, 5000);
  EXPECT_EQ(window.Bytes(), 92160 * 9 / 10 + 5000);
  window.Add(4'000'000'000, 4'000'000'000);
  // As many bytes as milliseconds make 1 byte per millisecond, hence 1000 in the window.
  EXPECT_EQ(window.Bytes(), 1000);
}

TEST(DataRateWindow, FramesWithoutDurationLeaveItWithTheOthers) {
  DataRateWindow window(1000);
  for (int i = 0; i < 100; ++i) window.Add(0, 10);
  EXPECT_EQ(window.Bytes(), 2000);
  window.Add(1000, 600);
  window.Add(1000, 700);
  EXPECT_EQ(window.Bytes(), 700);
}

TEST(DataRateWindow, AnswersAJumpWithinASecondAtAnyFrameRate) {
  for (const u32 framesASecond : {10u, 60u, 125u, 1000u}) {
    const u32 milliseconds = 1000 / framesASecond, share = 60'000 * milliseconds;
    DataRateWindow window(60'000'000);
    for (u32 i = 0; i < 3 * framesASecond; ++i) window.Add(milliseconds, share);
    EXPECT_EQ(window.Bytes(), 60'000'000) << framesASecond;

    window.Add(milliseconds, 4 * share);
    EXPECT_EQ(window.Bytes(), 60'000'000 + 3 * share) << "the first large frame counts at once";
    for (u32 i = 1; i < framesASecond; ++i) window.Add(milliseconds, 4 * share);
    // At 60 frames a second, 60 * 16 = 960 ms are new, so 40 ms still hold 60'000 bytes each
    // instead of 240'000.
    const i64 older = 1000 - framesASecond * milliseconds;
    EXPECT_NEAR(window.Bytes(), 240'000'000 - older * 180'000, 1'000'000) << framesASecond;
  }
}
