#pragma once

#include "codecs/macroblocks/grid.h"

// The two pictures of ITU-T H.261, and the order in which their macroblocks are sent: by groups of
// blocks (GOBs) of 11 x 3, which lie two abreast in the larger picture.
namespace h261 {

using macroblocks::ConstPicture;
using macroblocks::kMacroblockSize;
using macroblocks::MacroblockMap;
using macroblocks::MotionVector;
using macroblocks::Picture;
using macroblocks::Place;
using macroblocks::Size;

constexpr int kGobColumns = 11, kGobRows = 3, kMacroblocksInGob = kGobColumns * kGobRows;

struct PictureFormat : Size {
  constexpr bool IsCif() const { return Columns() > kGobColumns; }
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

constexpr PictureFormat kQcif{macroblocks::kQcifSize}, kCif{macroblocks::kCifSize};

constexpr PictureFormat FormatFor(Size source) { return kQcif.Holds(source) ? kQcif : kCif; }

// What a source must be scaled to, keeping its shape; itself when a picture holds it.
constexpr Size FittedSize(Size source) {
  return kCif.Holds(source) ? source : ScaledInto(kCif, source);
}

}  // namespace h261
