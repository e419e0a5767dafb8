/*
 * Turns two error measures per block and a byte budget into a plan for a strip. The starting
 * qualities become limits, the limits sort the blocks into kinds, and the bytes that the blocks
 * leave over are divided between the two codebooks. A key strip computes its smooth limit from the
 * budget in one go, while an inter strip raises both limits and plans again until the blocks fit.
 * The limits that were used go back into the plan as qualities.
 */
#include "codecs/vq/block_decisions.h"

#include <algorithm>
#include <cmath>

namespace vq {
namespace {

constexpr int kFewestEntries = 8;  // of one codebook

// A block is coded from one limit on, and in detail from the other.
struct Limits {
  i16 change, smoothError;
};

// The change limit grows with the square of the loss: temporal 1024 gives 4, and temporal 0 gives
// (1024 * 1024 >> 11) + 4 = 516. The smooth limit is linear: spatial 824 gives 100.
Limits LimitsOf(Qualities qualities) {
  const int loss = kBestQuality - qualities.temporal;
  return {static_cast<i16>((loss * loss >> 11) + kLeastChangeLimit),
          static_cast<i16>((kBestQuality - qualities.spatial) / 2)};
}

// Undoes LimitsOf, up to rounding. A change limit of 200 gives a loss of 634 and so a temporal
// quality of 390. Smooth limits from 512 on all come out as spatial quality 0.
Qualities QualitiesOf(Limits limits) {
  const auto loss = static_cast<int>(std::sqrt((limits.change - kLeastChangeLimit) << 11) + 0.5);
  return {std::max(kBestQuality - 2 * limits.smoothError, 0), std::max(kBestQuality - loss, 0)};
}

i64 BothCodebooks(const StripBudget& budget) { return 2 * kMostEntries * budget.entryBytes; }

// Flags are counted in bits. A smooth block costs one byte and a detail block four, one for each
// vector.
i64 BlockBytes(i64 flags, int smoothBlocks, int detailBlocks) {
  return (flags >> 3) + smoothBlocks + 4 * i64{detailBlocks};
}

// Every block has a flag, and a coded one a second.
i64 ChangedBlockBytes(const StripPlan& plan) {
  return BlockBytes(std::ssize(plan.blocks) + plan.smoothBlocks + plan.detailBlocks,
                    plan.smoothBlocks, plan.detailBlocks);
}

template <class KindOf>
StripPlan PlanBlocks(std::size_t count, Limits limits, KindOf kindOf) {
  std::vector<BlockKind> blocks(count);
  BlockKind* __restrict kinds = blocks.data();
  int smooth = 0, detail = 0;
  for (std::size_t block = 0; block < count; ++block) {
    const BlockKind kind = kinds[block] = kindOf(block);
    smooth += kind == BlockKind::kSmooth;
    detail += kind == BlockKind::kDetail;
  }
  return {.blocks = std::move(blocks),
          .smoothBlocks = smooth,
          .detailBlocks = detail,
          .qualities = QualitiesOf(limits)};
}

BlockKind CodedKind(i16 smoothError, Limits limits) {
  return smoothError >= limits.smoothError ? BlockKind::kDetail : BlockKind::kSmooth;
}

StripPlan PlanChangedBlocks(const Measures& smoothErrors, const Measures& changes, Limits limits) {
  return PlanBlocks(changes.size(), limits,
                    [limits, error = smoothErrors.data(), change = changes.data()](std::size_t at) {
                      const BlockKind coded = CodedKind(error[at], limits);
                      return change[at] >= limits.change ? coded : BlockKind::kSkipped;
                    });
}

// Codebooks that cannot use their share of the bytes give it back to the blocks.
i64 SmoothBlocksToFit(i64 blocks, const StripBudget& budget) {
  // Solves 4 1/8 * blocks - 3 * smooth = bytes left for blocks, then checks whether the codebooks
  // can use their share. For 2400 blocks, 6976 bytes and whole codebooks of 6-byte entries, 3072
  // bytes offer 512 entries and give 1999 smooth blocks. Only 85 + 256 entries are of use, so the
  // next round offers 341, which gives 1657 smooth blocks and is accepted.
  const i64 share = budget.bytes / (budget.type == kWholeCodebooks ? 2 : 3);
  for (i64 codebookBytes = std::min(share, BothCodebooks(budget));;) {
    // All in detail are 4 1/8 bytes a block, and each smooth one saves 3.
    const i64 smooth =
        std::clamp<i64>((blocks * 11 >> 3) - (budget.bytes - codebookBytes) / 3, 1, blocks);
    const i64 offered = codebookBytes / budget.entryBytes;
    const i64 used = std::min<i64>((blocks - smooth) * offered / blocks, kMostEntries) +
                     std::min<i64>(smooth * offered / blocks, kMostEntries);
    // Each further round offers at least kFewestEntries + 1 entries fewer, so the loop ends.
    if (used + kFewestEntries >= offered) return smooth;
    codebookBytes = used * budget.entryBytes;
  }
}

i16 SmoothErrorLimitToFit(Measures smoothErrors, const StripBudget& budget) {
  const i64 blocks = std::ssize(smoothErrors);
  // Too little even for all blocks smooth, their flags and half of the codebook entries: 4236
  // bytes for 2400 blocks and 6-byte entries.
  if (budget.bytes < (blocks >> 3) + blocks + BothCodebooks(budget) / 2) return kLargestMeasure;
  // The limit is itself one of the errors, and blocks that equal it go to detail. Finding it
  // reorders the list, which is why the measures are taken by value.
  const auto limit = smoothErrors.begin() + static_cast<int>(SmoothBlocksToFit(blocks, budget) - 1);
  std::ranges::nth_element(smoothErrors, limit);
  return *limit;
}

// Both limits grow as the blocks exceed 95 % of their room.
Limits Raised(Limits limits, i64 percentOfRoom) {
  // At 200 % a smooth limit of 32 becomes (6400 + 47) / 95 = 67. A limit of 0 would stay 0 under
  // multiplication, so it starts from 32.
  constexpr int kHighestChangeLimit = 200, kFirstSmoothErrorLimit = 32;
  const auto raised = [&](int limit, i64 highest) {
    return static_cast<i16>(std::min((percentOfRoom * limit + 47) / 95, highest));
  };
  return {
      raised(limits.change, kHighestChangeLimit),
      raised(limits.smoothError ? limits.smoothError : kFirstSmoothErrorLimit, kLargestMeasure)};
}

// What the blocks leave goes to the codebooks, in proportion to their blocks.
void PlanEntries(StripPlan& plan, const StripBudget& budget, i64 blockBytes) {
  const int coded = plan.smoothBlocks + plan.detailBlocks;
  if (coded == 0) return;
  // The floor of 64 or 32 entries holds even when the blocks have used up the whole budget.
  const i64 entries = std::max<i64>((budget.bytes - blockBytes) / budget.entryBytes,
                                    budget.type == kWholeCodebooks ? 64 : 32);
  // What one codebook cannot hold goes to the other: 305 entries for smooth blocks alone become
  // 256, and 49 for detail. The clamp gives a codebook without blocks 8 entries all the same.
  i64 detail = plan.detailBlocks * entries / coded, smooth = entries - detail;
  if (detail > kMostEntries) smooth = entries - kMostEntries;
  if (smooth > kMostEntries) detail = entries - kMostEntries;
  plan.detailEntries = static_cast<int>(std::clamp<i64>(detail, kFewestEntries, kMostEntries));
  plan.smoothEntries = static_cast<int>(std::clamp<i64>(smooth, kFewestEntries, kMostEntries));
}

}  // namespace

StripPlan PlanKeyStrip(const Measures& smoothErrors, const StripBudget& budget, Qualities start) {
  Limits limits = LimitsOf(start);
  // The strip above can only make this one coarser than the budget asks, not finer.
  limits.smoothError = std::max(limits.smoothError, SmoothErrorLimitToFit(smoothErrors, budget));
  StripPlan plan = PlanBlocks(smoothErrors.size(), limits,
                              [&](std::size_t at) { return CodedKind(smoothErrors[at], limits); });
  // A key strip skips nothing, so flags only tell smooth from detail, and none are counted when
  // all blocks are smooth.
  const i64 flags = plan.detailBlocks > 0 ? std::ssize(plan.blocks) : 0;
  PlanEntries(plan, budget, BlockBytes(flags, plan.smoothBlocks, plan.detailBlocks));
  return plan;
}

StripPlan PlanInterStrip(const Measures& smoothErrors, const Measures& changes,
                         const StripBudget& budget, Qualities start) {
  constexpr int kMostRaises = 20;
  // A fifth of the budget, or two full codebooks if that is less, is kept back from the blocks.
  // The budget must be above zero, as the room is a divisor below.
  const i64 room = budget.bytes - std::min(budget.bytes / 5, BothCodebooks(budget));
  Limits limits = LimitsOf(start);
  StripPlan plan = PlanChangedBlocks(smoothErrors, changes, limits);
  for (int raises = 0; raises < kMostRaises && limits.smoothError < kLargestMeasure; ++raises) {
    const i64 percentOfRoom = ChangedBlockBytes(plan) * 100 / room;
    if (percentOfRoom <= 100) break;
    limits = Raised(limits, percentOfRoom);
    plan = PlanChangedBlocks(smoothErrors, changes, limits);
  }
  PlanEntries(plan, budget, ChangedBlockBytes(plan));
  return plan;
}

}  // namespace vq
