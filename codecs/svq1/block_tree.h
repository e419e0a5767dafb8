#pragma once

#include <array>
#include <cstring>

#include "codecs/macroblocks/picture.h"

// A macroblock is a tree: 16 x 16 at level 5 is halved into 16 x 8, 8 x 8, 8 x 4, 4 x 4, and 4 x 2
// at level 0. Its samples are held in an order in which every node is one run, and its children are
// the halves of that run. Nodes are numbered like a heap.
namespace svq1 {

using macroblocks::ConstSamples;
using macroblocks::kMacroblockSize;
using macroblocks::MotionVector;
using macroblocks::Samples;

constexpr int kTopLevel = 5, kLevels = 6, kNodes = 63;
constexpr int kMacroblockSamples = 256, kQuadrantSize = 8;

constexpr int SamplesAt(int level) { return 8 << level; }
constexpr int NodesAt(int level) { return 32 >> level; }
constexpr int FirstNodeAt(int level) { return NodesAt(level) - 1; }
constexpr int FirstChildOf(int node) { return 2 * node + 1; }
constexpr int FirstSampleOf(int level, int node) {
  return (node - FirstNodeAt(level)) * SamplesAt(level);
}

template <class Sample>
using InTreeOrder = std::array<Sample, kMacroblockSamples>;

// The quadrants run top left, top right, bottom left, bottom right.
constexpr MotionVector CornerOfQuadrant(int quadrant) {
  return {quadrant % 2 * kQuadrantSize, quadrant / 2 * kQuadrantSize};
}

// A quadrant is 16 runs of four samples that lie side by side.
constexpr MotionVector CornerOfRun(int run) { return {run & 4, (run & 3) + (run & 8) / 2}; }

// quadrantAt(q) answers the samples from that quadrant's corner on.
template <class QuadrantAt>
InTreeOrder<u8> FetchQuadrants(QuadrantAt quadrantAt) {
  InTreeOrder<u8> block;
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const ConstSamples from = quadrantAt(quadrant);
    for (int run = 0; run < 16; ++run) {
      const auto [x, y] = CornerOfRun(run);
      std::memcpy(&block[64 * quadrant + 4 * run], from.Row(y) + x, 4);
    }
  }
  return block;
}

inline InTreeOrder<u8> FetchMacroblock(ConstSamples from) {
  return FetchQuadrants(
      [&](int q) { return from.At(CornerOfQuadrant(q).x, CornerOfQuadrant(q).y); });
}

inline void StoreMacroblock(const InTreeOrder<u8>& block, Samples to) {
  for (int quadrant = 0; quadrant < 4; ++quadrant) {
    const Samples corner = to.At(CornerOfQuadrant(quadrant).x, CornerOfQuadrant(quadrant).y);
    for (int run = 0; run < 16; ++run) {
      const auto [x, y] = CornerOfRun(run);
      std::memcpy(corner.Row(y) + x, &block[64 * quadrant + 4 * run], 4);
    }
  }
}

// ---- What a node holds: nothing, or a mean and one codebook vector of each of its stages ----

enum Coding {
  kIntraCoding,
  kInterCoding
};  // of the samples themselves, or of what a prediction leaves

constexpr int kLevelsWithStages = 4, kStages = 6, kIndexBits = 4, kVectorsInStage = 1 << kIndexBits;

// A node's terms: 0 a block of zeros, 1 the mean alone, n the mean and n - 1 stages.
constexpr int kMostTerms = 1 + kStages;

// Halves are rounded away from 0.
constexpr int MeanOf(int sum, int count) { return (sum + (sum < 0 ? -count : count) / 2) / count; }

// All codebooks are one row of samples: from level 3 down, the intra stages and the inter stages.
constexpr int StartOfStage(int level, Coding coding, int stage) {
  const int above = SamplesAt(kLevelsWithStages) - SamplesAt(level + 1);
  return kVectorsInStage * (2 * kStages * above + (coding * kStages + stage) * SamplesAt(level));
}
constexpr int kCodebookSamples = StartOfStage(0, kInterCoding, kStages);

}  // namespace svq1
