#pragma once

#include <algorithm>

#include "codecs/macroblocks/picture.h"

// The macroblocks of the pictures of H.261 and H.263, none of which is larger than CIF.
namespace macroblocks {

// In luma samples. Columns and rows are of macroblocks, partly covered ones too.
struct Size {
  int width = 0, height = 0;

  constexpr int Columns() const { return MacroblocksFor(width); }
  constexpr int Rows() const { return MacroblocksFor(height); }
  constexpr int LumaSamples() const { return width * height; }
  constexpr int MacroblockCount() const { return Columns() * Rows(); }
  constexpr bool Holds(Size other) const { return other.width <= width && other.height <= height; }
  bool operator==(const Size&) const = default;
};

constexpr Size kQcifSize{176, 144}, kCifSize{352, 288};

// The largest size of the source's shape that the frame holds, at least 1 x 1.
constexpr Size ScaledInto(Size frame, Size source) {
  const int width = source.width * frame.height / source.height;
  if (width <= frame.width) return {std::max(width, 1), frame.height};
  return {frame.width, std::max(source.height * frame.width / source.width, 1)};
}

struct Place {
  int column, row;
};

// The vector is in whole samples.
inline ConstSamples LumaAt(const ConstPlane& plane, Place place, MotionVector vector = {}) {
  return plane.At(place.column * kMacroblockSize + vector.x,
                  place.row * kMacroblockSize + vector.y);
}

// One value for each macroblock of any picture.
template <class Value>
class MacroblockMap {
 public:
  Value& operator[](Place place) { return values_[place.row][place.column]; }
  const Value& operator[](Place place) const { return values_[place.row][place.column]; }

 private:
  Value values_[kCifSize.Rows()][kCifSize.Columns()] = {};
};

// Row by row.
template <class Action>
void ForEachPlace(Size size, Action action) {
  for (int row = 0; row < size.Rows(); ++row)
    for (int column = 0; column < size.Columns(); ++column) action(Place{column, row});
}

}  // namespace macroblocks
