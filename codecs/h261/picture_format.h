#pragma once

#include <algorithm>

#include "codecs/macroblocks/picture.h"

// The two pictures of ITU-T H.261, and the order in which their macroblocks are sent: by groups of
// blocks (GOBs) of 11 x 3, which lie two abreast in the larger picture.
namespace h261 {

using macroblocks::ConstPicture;
using macroblocks::kMacroblockSize;
using macroblocks::MotionVector;
using macroblocks::Picture;

constexpr int kGobColumns = 11, kGobRows = 3, kMacroblocksInGob = kGobColumns * kGobRows;

struct Size {
  int width, height;

  constexpr bool Holds(Size other) const { return other.width <= width && other.height <= height; }
  bool operator==(const Size&) const = default;
};

struct Place {
  int column, row;
};

struct PictureFormat : Size {
  constexpr bool IsCif() const { return Columns() > kGobColumns; }
  constexpr int Columns() const { return width / kMacroblockSize; }
  constexpr int Rows() const { return height / kMacroblockSize; }
  constexpr int LumaSamples() const { return width * height; }
  constexpr int MacroblockCount() const { return Columns() * Rows(); }
  constexpr int GobCount() const { return MacroblockCount() / kMacroblocksInGob; }
  constexpr macroblocks::PictureLayout Layout() const { return {width, height}; }

  // GN: the smaller picture has the numbers of the larger one's left half.
  constexpr int GobNumber(int gob) const { return IsCif() ? gob + 1 : 2 * gob + 1; }

  constexpr Place PlaceOf(int gob, int macroblock) const {
    const int slot = GobNumber(gob) - 1;
    return {slot % 2 * kGobColumns + macroblock % kGobColumns,
            slot / 2 * kGobRows + macroblock / kGobColumns};
  }
};

constexpr PictureFormat kQcif{{176, 144}}, kCif{{352, 288}};

constexpr PictureFormat FormatFor(Size source) { return kQcif.Holds(source) ? kQcif : kCif; }

// What a source must be scaled to, keeping its shape; itself when a picture holds it.
constexpr Size FittedSize(Size source) {
  if (kCif.Holds(source)) return source;
  const int width = source.width * kCif.height / source.height;
  if (width <= kCif.width) return {std::max(width, 1), kCif.height};
  return {kCif.width, std::max(source.height * kCif.width / source.width, 1)};
}

// One value for each macroblock of either picture.
template <class Value>
class MacroblockMap {
 public:
  Value& operator[](Place place) { return values_[place.row][place.column]; }
  const Value& operator[](Place place) const { return values_[place.row][place.column]; }

 private:
  Value values_[kCif.Rows()][kCif.Columns()] = {};
};

template <class Action>
void ForEachPlace(PictureFormat format, Action action) {
  for (int row = 0; row < format.Rows(); ++row)
    for (int column = 0; column < format.Columns(); ++column) action(Place{column, row});
}

}  // namespace h261
