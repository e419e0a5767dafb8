#pragma once

#include "codecs/macroblocks/picture.h"
#include "codecs/svq3/code_numbers.h"
#include "codecs/svq3/intra_modes.h"

// What the coders of a macroblock start from, and what they hand to the syntax.
namespace svq3 {

using macroblocks::ConstPicture;
using macroblocks::ConstSamples;
using macroblocks::kMacroblockSize;
using macroblocks::MotionVector;
using macroblocks::Picture;
using macroblocks::Samples;

struct Position {
  int x = 0, y = 0;
};

// One plane from a macroblock's corner on. The prediction is written where the picture is shown,
// and the coded difference is added to it there.
struct Area {
  ConstSamples source;
  Samples shown;

  Area At(Position offset) const {
    return {source.At(offset.x, offset.y), shown.At(offset.x, offset.y)};
  }
};

struct Site {
  Site(const ConstPicture& source, const Picture& shown, Position corner)
      : at(corner),
        luma(Area{source.luma, shown.luma}.At(at)),
        chroma{Area{source.cb, shown.cb}.At({at.x / 2, at.y / 2}),
               Area{source.cr, shown.cr}.At({at.x / 2, at.y / 2})} {}

  Position at;  // in luma samples
  Area luma;
  std::array<Area, 2> chroma;
};

// Where block n of 4 x 4 lies when they are counted quadrant by quadrant; the first four also serve
// for chroma.
constexpr Position InQuadrants(int n) { return {(n & 1) * 4 + (n & 4) * 2, (n & 2) * 2 + (n & 8)}; }

// The partitions of a macroblock, by the type that is sent for it.
enum Shape { k16x16 = 1, k8x16, k16x8, k8x8, k4x8, k8x4, k4x4 };

struct Partitions {
  int width, height;

  constexpr int Count() const { return kMacroblockSize / width * (kMacroblockSize / height); }
  // They are counted row by row.
  constexpr Position operator[](int n) const {
    return {n * width % kMacroblockSize, n * width / kMacroblockSize * height};
  }
};

constexpr Partitions PartitionsOf(Shape shape) {
  constexpr Partitions kAll[] = {{16, 16}, {8, 16}, {16, 8}, {8, 8}, {4, 8}, {8, 4}, {4, 4}};
  return kAll[shape - k16x16];
}

// The step of a macroblock's vectors, in sixths of a pel.
enum Grid { kThirdPel = 2, kHalfPel = 3, kWholePel = 6 };

struct Motion {
  Shape shape = k16x16;
  Grid grid = kWholePel;
  std::array<MotionVector, 16> vectors;      // in sixths
  std::array<MotionVector, 16> differences;  // from the predictors, in steps of the grid
};

// Which levels a macroblock has.
struct Pattern {
  enum Chroma { kNoChroma, kDcOnly, kDcAndAc };
  static constexpr int kAllQuadrants = 15;

  int quadrants = 0;  // of luma, the top left in the lowest bit
  Chroma chroma = kNoChroma;

  int Number() const { return quadrants + 16 * chroma; }
};

struct Macroblock {
  enum Kind { kSkipped, kInter, kIntra4x4, kIntra16x16, kRefresh };

  Kind kind = kSkipped;
  int quantiser = 0;
  Pattern pattern;
  Motion motion;                               // kInter
  std::array<u8, 16> modeRanks;                // kIntra4x4
  WholeMode wholeMode = WholeMode::kVertical;  // kIntra16x16
  CodeList levels;
};

}  // namespace svq3
