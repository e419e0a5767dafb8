#pragma once

#include "codecs/svq1/block_tree.h"
#include "support/bit_writer.h"

namespace svq1 {

using Block = InTreeOrder<i16>;

// Chooses how one macroblock is split and how many terms each node gets, for the least cost: its
// absolute error and `scale` for each bit.
//
// The search is lazy. A node starts with the hope that its first stage leaves no error. Only the
// nodes of the tree that is best under such hopes are searched; then the tree is chosen again,
// until it rests on no hope.
class TreeCoder {
 public:
  // The samples must outlive it. A fast search gives up on a node's stages early.
  TreeCoder(const Block& samples, Coding coding, f32 scale, bool fast);

  // False as soon as it is plain that the tree, with `otherCost` added, costs `limit` or more.
  bool Choose(f32 otherCost, f32 limit);

  // Writes the chosen tree, and answers what a decoder makes of it.
  Block Write(BitWriter& writer) const;

 private:
  template <int Level>
  void Estimate();
  template <int Level, auto FindNearest>
  void SearchStages(u64 nodes);
  template <int Level>
  bool SearchHopefulNodes(u64 nodes);
  template <int Level>
  void WriteLevel(u64 nodes, BitWriter& writer, Block& coded) const;
  void ChooseSplit(int node);
  f32 Cost(int bits, int error) const {
    return static_cast<f32>(bits) * scale_ + static_cast<f32>(error);
  }

  const Block& samples_;
  const Coding coding_;
  const f32 scale_;
  const bool fast_;

  // By node.
  i32 sum_[kNodes], zeroError_[kNodes], mean_[kNodes], meanBits_[kNodes], terms_[kNodes];
  f32 unsplitCost_[kNodes], bestCost_[kNodes];
  f32 stagelessCost_[kNodes];
  bool isHopeful_[kNodes], splits_[kNodes];
  u8 indices_[kNodes][kStages];

  // By level: the samples less their node's mean, biased. A search uses them up.
  InTreeOrder<u8> residuals_[kLevelsWithStages];
};

}  // namespace svq1
