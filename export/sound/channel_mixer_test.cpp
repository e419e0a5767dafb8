/*
 * Checks the levels that MixLevels::Choose finds for mixing into one channel, without opening a
 * mixer.
 */
#include "export/sound/channel_mixer.h"

#include "export/sound/movie_sound.h"
#include "standin/host_testing.h"

namespace exporting {
namespace {

using Record = ChannelLayoutRecord;

class MixIntoMono : public HostTest {};

// The halves are the host's answer for named stereo. Unnamed channels bypass the host and count
// fully, and a lone channel keeps its level even if its layout names a side.
TEST_F(MixIntoMono, IsTheMeanOfNamedSidesAndTheSumOfOthers) {
  const struct {
    u32 channels;
    ChannelLayout layout;
    std::vector<f32> levels;
  } cases[] = {{2, LayoutWithTag(Record::kStereo), {0.5, 0.5}},
               {2, {}, {1, 1}},
               {3, {}, {1, 1, 1}},
               {1, LayoutWithTag(101 << 16 | 1), {1}}};  // the left one alone
  // Choose takes a single output channel without a layout for mono, so both outputs must give the
  // same levels.
  for (const auto& c : cases)
    for (const ChannelLayout& output : {ChannelLayout(), LayoutWithTag(Record::kMono)}) {
      StreamSound source{}, mono{};
      source.format.channelsPerFrame = c.channels;
      source.layout = c.layout;
      mono.format.channelsPerFrame = 1;
      mono.layout = output;
      MixLevels mix;
      ASSERT_EQ(mix.Choose(source, mono), kSuccess);
      std::vector<f32> levels;
      for (u32 input = 0; input < mix.Inputs(); ++input) levels.push_back(mix.Level(input, 0));
      EXPECT_EQ(levels, c.levels);
    }
}

}  // namespace
}  // namespace exporting
