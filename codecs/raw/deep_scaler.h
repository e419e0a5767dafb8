#pragma once

#include <span>
#include <vector>

#include "codecs/raw/format.h"

namespace raw {

// Stretches the rows of a deep picture to another width, and blends two neighbours into a row that
// lies between them. Its rows have the picture's own format again. Rows are told apart by their
// number, so that each is stretched once although it takes part in several destination rows.
class DeepRowScaler {
 public:
  // step: how far the picture moves on for one pixel of the new width.
  DeepRowScaler(const Picture& picture, i32 width, Fixed step);

  bool Serves(const Picture& picture, i32 width, Fixed step) const {
    return BytesPerPixel(picture.format) == pixelBytes_ && picture.width == pictureWidth_ &&
           width == std::ssize(columns_) && step == step_;
  }
  // Belongs before the rows of each frame: what is kept of another's goes.
  void EnterFrame(const void* frame) {
    frame_ = frame;
    stretched_[0].number = stretched_[1].number = -1;
  }
  bool IsIn(const void* frame) const { return frame == frame_; }

  // The row `fraction` 65536ths below the upper of two rows; upper has the number given, lower
  // the next one.
  const u8* Blend(i32 number, const u8* upper, const u8* lower, u16 fraction);

 private:
  using Samples = std::vector<u16>;  // of a stretched row, filled up to whole vectors

  struct Column {
    i32 left, right;  // where the two pixels stand that a new one lies between, in bytes
  };

  struct Stretched {
    i32 number = -1;
    Samples samples;
  };

  const u16* Stretch(i32 number, const u8* row);

  const void* frame_ = nullptr;
  int pixelBytes_;
  i32 pictureWidth_;
  Fixed step_;
  std::vector<Column> columns_;
  Samples fractions_;  // how far each new sample lies to the right of the left one
  Samples left_, right_;
  Stretched stretched_[2];  // the latest even and the latest odd row
  Samples blended_;
};

}  // namespace raw
