#pragma once

#include <array>

#include "codecs/macroblocks/plane.h"

namespace macroblocks {

constexpr int kMacroblockSize = 16, kBlockSize = 8;
constexpr int kBlocksInMacroblock = 6, kLumaBlocks = 4;

// How many macroblocks cover that many luma samples.
constexpr int MacroblocksFor(int samples) {
  return (samples + kMacroblockSize - 1) / kMacroblockSize;
}

// A macroblock's blocks of 8 x 8: luma top left, top right, bottom left, bottom right, Cb, Cr.
template <class Sample>
using BlocksOf = std::array<Rows<Sample>, kBlocksInMacroblock>;

// 4:2:0: the chroma planes have half the width and half the height.
template <class Sample>
struct PictureOf {
  PlaneOf<Sample> luma, cb, cr;

  // Of the macroblock in that column and row, moved by whole samples of each plane.
  constexpr BlocksOf<Sample> Blocks(int column, int row, MotionVector lumaShift = {},
                                    MotionVector chromaShift = {}) const {
    const Rows<Sample> corner =
        luma.At(column * kMacroblockSize + lumaShift.x, row * kMacroblockSize + lumaShift.y);
    const int x = column * kBlockSize + chromaShift.x, y = row * kBlockSize + chromaShift.y;
    return {corner,
            corner.At(kBlockSize, 0),
            corner.At(0, kBlockSize),
            corner.At(kBlockSize, kBlockSize),
            cb.At(x, y),
            cr.At(x, y)};
  }
  constexpr operator PictureOf<const Sample>() const { return {luma, cb, cr}; }
};
using Picture = PictureOf<u8>;
using ConstPicture = PictureOf<const u8>;

struct PictureLayout {
  int width = 0, height = 0;  // multiples of 16
  int border = 0, chromaBorder = border / 2;

  constexpr PlaneLayout Luma() const { return {width, height, border}; }
  constexpr PlaneLayout Chroma() const { return {width / 2, height / 2, chromaBorder}; }
  constexpr std::size_t Bytes() const { return Luma().SampleCount() + 2 * Chroma().SampleCount(); }

  // The memory holds at least Bytes().
  template <class Sample>
  constexpr PictureOf<Sample> Over(std::span<Sample> memory) const {
    const std::span<Sample> chroma = memory.subspan(Luma().SampleCount());
    return {Luma().Over(memory), Chroma().Over(chroma),
            Chroma().Over(chroma.subspan(Chroma().SampleCount()))};
  }
};

inline void RepeatEdges(const Picture& picture) {
  for (const Plane& plane : {picture.luma, picture.cb, picture.cr}) RepeatEdges(plane);
}

}  // namespace macroblocks
