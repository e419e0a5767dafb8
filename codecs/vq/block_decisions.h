#pragma once

#include "codecs/vq/block_measures.h"

// Shares a strip's bytes out: which blocks are skipped, smooth or in detail, and how many entries
// each codebook may send.
namespace vq {

constexpr int kBestQuality = 1024;
constexpr int kLeastChangeLimit = 4;  // a block that changed less is skipped at any quality

// Where a strip begins its search for limits that fit. It hands what it found to the strip below.
struct Qualities {
  int spatial = kBestQuality, temporal = kBestQuality;
};

struct StripBudget {
  i64 bytes;
  int entryBytes;
  StripType type;
};

struct StripPlan {
  std::vector<BlockKind> blocks;  // row by row
  int smoothBlocks = 0, detailBlocks = 0;
  int smoothEntries = 0, detailEntries = 0;
  Qualities qualities;
};

// Codes every block.
StripPlan PlanKeyStrip(const Measures& smoothErrors, const StripBudget& budget, Qualities start);

// Skips the blocks that changed least.
StripPlan PlanInterStrip(const Measures& smoothErrors, const Measures& changes,
                         const StripBudget& budget, Qualities start);

}  // namespace vq
