#pragma once

#include <vector>

#include "codecs/svq1/block_tree.h"
#include "codecs/svq1/training/material.h"

// The trainer's own coder: every node, every stage, in integers. It is kept apart from the
// compressor's, so that work on that one cannot change what the trainer writes.
namespace svq1::training {

using Codebooks = std::array<i8, kCodebookSamples>;
using Block = InTreeOrder<i16>;

// What a bit is worth in absolute error, in 32nds.
constexpr int kScaleUnit = 32;

// A node's samples less its mean and the stages so far; as many count as its level has.
using Residual = std::array<i8, SamplesAt(kLevelsWithStages - 1)>;

struct Stage {
  int level;
  std::span<const i8> vectors;

  Stage(const Codebooks& books, int atLevel, Coding coding, int stage);

  struct Nearest {
    int index, error;
  };
  Nearest NearestTo(const Residual& residual) const;
  void Subtract(int index, Residual& residual) const;
};

struct ChosenNode {
  int level, stages;
  Residual residual;  // before the first stage
};

struct CodedBlock {
  int bits = 0;
  Block samples = {};
  std::vector<ChosenNode> nodes = {};  // those with stages
};

CodedBlock CodeBlock(const Block& block, const Codebooks& books, Coding coding, int scale);

// Of whole macroblocks, row by row.
std::vector<Block> BlocksOf(const Picture& picture);

// What a decoder shows of a key frame.
Picture CodedPicture(const Picture& picture, const Codebooks& books, int scale);

// What the best half-pel prediction out of `before` leaves of each macroblock.
std::vector<Block> Unpredicted(const Picture& picture, const Picture& before);

}  // namespace svq1::training
