#include "codecs/frame_data.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

namespace {

// Hands out the frame one window at a time, each in a new place, and keeps what was asked for.
struct Feeder {
  std::vector<u8> frame;
  std::size_t position = 0;
  std::vector<u8> window{};
  std::vector<i32> asked{};

  static Status Feed(u8** data, i32 bytesWanted, void* refCon) {
    Feeder& self = *static_cast<Feeder*>(refCon);
    if (!self.window.empty()) self.position += static_cast<std::size_t>(*data - self.window.data());
    self.asked.push_back(bytesWanted);
    if (self.position + static_cast<std::size_t>(bytesWanted) > self.frame.size()) return -36;
    const auto first = self.frame.begin() + static_cast<std::ptrdiff_t>(self.position);
    self.window = std::vector<u8>(first, first + bytesWanted);
    *data = self.window.data();
    return kSuccess;
  }
};

TEST(FrameData, LoadsWhatIsMissingFollowsMovedDataAndStopsAtTheFramesEnd) {
  Feeder feeder{.frame = {1, 2, 3, 4, 5, 6, 7}};
  FrameData data(feeder.frame.data(), feeder.frame.size(), {Feeder::Feed, &feeder});
  EXPECT_TRUE(data.Ready().empty());
  ASSERT_EQ(data.Load(4), kSuccess);
  data.Skip(1);
  ASSERT_EQ(data.Load(2), kSuccess) << "three bytes are there";
  data.Skip(2);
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
  Feeder feeder{.frame = {1, 2}};
  FrameData data(feeder.frame.data(), 3, {Feeder::Feed, &feeder});
  EXPECT_EQ(data.Load(3), -36);
  EXPECT_TRUE(data.Ready().empty());
}

}  // namespace
