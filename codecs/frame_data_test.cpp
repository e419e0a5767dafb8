/*
 * Runs FrameData against a FrameFeeder and checks what it asks for, what is ready afterwards, and
 * that a refusal reaches the caller.
 */
#include "codecs/frame_data.h"

#include <gtest/gtest.h>

#include "codecs/frame_feeder_testing.h"

namespace {

TEST(FrameData, LoadsWhatIsMissingFollowsMovedDataAndStopsAtTheFramesEnd) {
  FrameFeeder feeder{.frame = {1, 2, 3, 4, 5, 6, 7}};
  FrameData data(feeder.frame.data(), feeder.frame.size(), feeder.Loader());
  EXPECT_TRUE(data.Ready().empty());
  ASSERT_EQ(data.Load(4), kSuccess);
  data.Skip(1);
  ASSERT_EQ(data.Load(2), kSuccess) << "three bytes are there";
  data.Skip(2);
  // One byte is still ready and four remain, so the request shrinks to 4 and includes the ready
  // byte again.
  ASSERT_EQ(data.Load(100), kSuccess);
  EXPECT_EQ(feeder.asked, (std::vector<i32>{4, 4}));
  EXPECT_EQ(std::vector<u8>(data.Ready().begin(), data.Ready().end()),
            (std::vector<u8>{4, 5, 6, 7}));
  data.Skip(100);
  EXPECT_EQ(data.Remaining(), 0u);
  EXPECT_EQ(data.Load(1), kSuccess) << "nothing is left to ask for";
  EXPECT_EQ(feeder.asked.size(), 2u);
}

TEST(FrameData, PassesTheLoadersRefusalOn) {
  FrameFeeder feeder{.frame = {1, 2}};
  // The size claims one byte more than the feeder has, which makes it refuse.
  FrameData data(feeder.frame.data(), 3, feeder.Loader());
  EXPECT_EQ(data.Load(3), -36);
  EXPECT_TRUE(data.Ready().empty());
}

}  // namespace
