/*
 * Checks the plans against figures worked out by hand. Because the measures rise by one from block
 * to block, a limit can be read directly from the number of blocks on either side of it.
 */
#include "codecs/vq/block_decisions.h"

#include <gtest/gtest.h>

#include <numeric>

namespace vq {
namespace {

// 0, 1, 2 and so on: a limit is also the number of blocks below it.
Measures Rising(int blocks) {
  Measures measures(blocks);
  std::iota(measures.begin(), measures.end(), 0);
  return measures;
}

std::array<int, 5> Figures(const StripPlan& plan) {
  return {plan.smoothBlocks, plan.detailBlocks, plan.smoothEntries, plan.detailEntries,
          plan.qualities.spatial};
}

TEST(VqDecisions, AKeyStripSharesOutItsBytes) {
  const struct {
    StripBudget budget;
    int quality;
    std::array<int, 5> figures;
  } cases[] = {
      {{6976, 6, kWholeCodebooks}, 1024, {1656, 744, 235, 105, 0}},
      {{6976, 6, kUpdatedCodebooks}, 1024, {1694, 706, 254, 105, 0}},
      {{4235, 6, kWholeCodebooks}, 1024, {2400, 0, 256, 49, 0}},  // no room for detail
      {{300, 6, kWholeCodebooks}, 1024, {2400, 0, 64, 8, 0}},
      {{300, 4, kUpdatedCodebooks}, 1024, {2400, 0, 32, 8, 0}},
      {{99'000, 6, kWholeCodebooks}, 1024, {0, 2400, 256, 256, 1024}},
      {{99'000, 6, kWholeCodebooks}, 824, {100, 2300, 256, 256, 824}},
  };
  // In the last case spatial quality 824 means a smooth limit of 100, so exactly the errors 0 to
  // 99 stay smooth although there are bytes to spare.
  for (const auto& [budget, quality, figures] : cases)
    EXPECT_EQ(Figures(PlanKeyStrip(Rising(2400), budget, {.spatial = quality})), figures)
        << budget.bytes;
}

TEST(VqDecisions, AnInterStripRaisesItsLimitsUntilItFits) {
  const auto plan = [](i64 bytes, Qualities start = {}) {
    return PlanInterStrip(Rising(1000), Rising(1000), {bytes, 6, kUpdatedCodebooks}, start);
  };
  // Changes 0 to 3 lie below the least limit of 4, which leaves 996 blocks. Temporal quality 0
  // moves that limit to 516.
  EXPECT_EQ(Figures(plan(99'000)), (std::array{0, 996, 256, 256, 1024}));
  EXPECT_EQ(plan(99'000, {.temporal = 0}).detailBlocks, 1000 - 516);

  const StripPlan tight = plan(5000);
  // The room is 5000 less a fifth, 4000 bytes. The percentage is rounded down, so anything below
  // 4040 passes as 100.
  EXPECT_LE((1996 >> 3) + tight.smoothBlocks + 4 * tight.detailBlocks, 4040);
  EXPECT_GT(tight.detailBlocks, 900);

  // Blocks that changed by 200 are coded even when they do not fit.
  const StripPlan starved = plan(341);
  // The change limit stops at 200 and leaves 800 blocks, all smooth by then; 390 is the quality
  // that stands for 200.
  EXPECT_EQ(Figures(starved), (std::array{800, 0, 32, 8, 0}));
  EXPECT_EQ(starved.qualities.temporal, 390);
}

}  // namespace
}  // namespace vq
