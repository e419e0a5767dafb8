#pragma once

#include <vector>

#include "codecs/svq3/macroblock.h"

namespace svq3 {

// The modes and vectors of the blocks of 4 x 4 that the present slice has coded, which those of
// later blocks are predicted from. Positions are in luma samples.
class BlockMap {
 public:
  struct Block {
    i16 x = 0, y = 0;
    u16 slice = 0;
    u16 mode = kDc;

    MotionVector Vector() const { return {x, y}; }
  };

  BlockMap(int width, int height)
      : stride_(width / 4 + 2), blocks_(static_cast<std::size_t>(stride_) * (height / 4 + 1)) {}

  void BeginPicture() { std::ranges::fill(blocks_, Block{}); }
  // A number comes round again only after the last macroblock that could see it.
  void BeginSlice() { slice_ = static_cast<u16>(slice_ % UINT16_MAX + 1); }

  // Null for a block that is not in the slice. It may lie just above or beside the picture.
  const Block* Find(int x, int y) const {
    const Block& block = blocks_[Index(x, y)];
    return block.slice == slice_ ? &block : nullptr;
  }
  BlockMode ModeAt(int x, int y) const {
    const Block* block = Find(x, y);
    return block ? static_cast<BlockMode>(block->mode) : kNoBlock;
  }

  void Store(Position at, Partitions size, MotionVector vector, BlockMode mode = kDc) {
    const Block block{static_cast<i16>(vector.x), static_cast<i16>(vector.y), slice_, mode};
    Block* row = &blocks_[Index(at.x, at.y)];
    for (int y = 0; y < size.height; y += 4, row += stride_)
      std::fill_n(row, size.width / 4, block);
  }
  void StoreUnmoved(Position macroblock) { Store(macroblock, PartitionsOf(k16x16), {}); }

 private:
  int Index(int x, int y) const { return ((y >> 2) + 1) * stride_ + (x >> 2) + 1; }

  int stride_;
  std::vector<Block> blocks_;
  u16 slice_ = 0;
};

}  // namespace svq3
