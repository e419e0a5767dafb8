#pragma once

#include "codecs/dv/frame_layout.h"

namespace dv {

// Pictures need not be as large as the frame that they become or come from.
enum class PictureSize : u8 {
  kFull,
  kField,  // the lines of one field, which stand for both
  kHalf,   // the same at half the width
};

constexpr int WidthOf(PictureSize size) {
  return size == PictureSize::kHalf ? kPictureWidth / 2 : kPictureWidth;
}
constexpr int HeightOf(PictureSize size, System system) {
  return size == PictureSize::kFull ? PictureHeight(system) : PictureHeight(system) / 2;
}

}  // namespace dv
