#pragma once

#include <optional>
#include <vector>

#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/svq1/rate_control.h"
#include "codecs/svq1/refresh.h"

namespace svq1 {

struct PlaneJob {
  int picture;  // which of the two is written
  bool isKey, fast;
  RefreshWindow refresh;
};

// The three planes are coded alike, one after the other, and each has its own motion. This is the
// memory of one: two pictures, of which a frame predicts from one and writes the other.
class PlaneCoder {
 public:
  // Of a frame of that size.
  PlaneCoder(int plane, int width, int height);

  macroblocks::Plane Source() { return layout_.Over<u8>(source_); }
  macroblocks::ConstPlane Picture(int which) const {
    return layout_.Over<const u8>(pictures_[which]);
  }
  Macroblocks AllMacroblocks() { return grid_.Over<Macroblock>(macroblocks_); }
  int MacroblockCount() const { return grid_.width * grid_.height; }

  // Comes before the coding of a predicted frame. It searches where a sample is off by more than
  // `lastMeanError`, and answers the sum of the errors that are left.
  i64 SearchMotion(int reference, f32 lastMeanError, bool fast);

  // Answers the mean absolute error of a sample.
  f32 Code(const PlaneJob& job, RateControl& rate, BitWriter& writer);

  // Where a viewer sees them.
  bool PicturesDiffer() const;

 private:
  class Pass;

  int plane_;
  int width_, height_;  // before it is filled up to whole macroblocks
  macroblocks::PlaneLayout grid_, layout_;
  std::vector<Macroblock> macroblocks_;
  std::vector<u8> source_, pictures_[2], halves_[3];
  std::vector<u16> blockSums_;
  std::optional<macroblocks::HalfPelPlanes> reference_;
};

}  // namespace svq1
