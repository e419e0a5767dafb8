#pragma once

#include "codecs/macroblocks/grid.h"

// The three smallest pictures of ITU-T H.263. Each row of macroblocks is a group of blocks (GOB).
namespace h263 {

using macroblocks::ConstPicture;
using macroblocks::ConstPlane;
using macroblocks::kMacroblockSize;
using macroblocks::MacroblockMap;
using macroblocks::MotionVector;
using macroblocks::Picture;
using macroblocks::Place;
using macroblocks::Size;

struct PictureFormat : Size {
  u32 code;  // the source format in PTYPE

  // The border is as far as an unrestricted vector reaches.
  constexpr macroblocks::PictureLayout Layout() const { return {width, height, kMacroblockSize}; }
};

constexpr PictureFormat kSubQcif{{128, 96}, 1}, kQcif{macroblocks::kQcifSize, 2},
    kCif{macroblocks::kCifSize, 3};

// The smallest that holds the source, or else the largest.
constexpr PictureFormat FormatFor(Size source) {
  return kSubQcif.Holds(source) ? kSubQcif : kQcif.Holds(source) ? kQcif : kCif;
}

// A decoder that has lost data can go on from such a row.
constexpr bool HasGobHeader(int row) { return row > 0 && row % 3 == 0; }

// Room for the samples of any picture.
struct alignas(64) PictureMemory : std::array<u8, kCif.Layout().Bytes()> {};

}  // namespace h263
