#pragma once

#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/svq3/macroblock.h"

namespace svq3 {

// The picture that another is predicted from. Its luma is interpolated once for every fraction of a
// pel, so that the search compares plain samples.
class ReferencePicture {
 public:
  // No block that the search tries leaves the picture by more than 16 samples.
  static constexpr int kBorder = 32;
  static constexpr int kSubPelPlanes = 11;

  // Fills the picture's border. The memory has room for kSubPelPlanes more luma planes.
  ReferencePicture(const Picture& picture, std::span<u8> memory, bool withThirds);

  int Width() const { return picture_.luma.width; }
  int Height() const { return picture_.luma.height; }
  bool HasThirds() const { return hasThirds_; }

  // The vector is in steps of the grid.
  template <Grid Step>
  ConstSamples Luma(Position at, MotionVector vector) const {
    if constexpr (Step == kWholePel) return picture_.luma.At(at.x + vector.x, at.y + vector.y);
    if constexpr (Step == kHalfPel) return halves_.At(2 * at.x + vector.x, 2 * at.y + vector.y);
    const unsigned x = 3 * (at.x + kBorder) + vector.x, y = 3 * (at.y + kBorder) + vector.y;
    return thirds_[y % 3][x % 3].At(static_cast<int>(x / 3), static_cast<int>(y / 3));
  }

  // Writes the prediction of all three planes.
  void Predict(const Site& site, const Motion& motion) const;

 private:
  template <int Width>
  void PredictPartitions(const Site& site, const Motion& motion) const;

  ConstPicture picture_;
  macroblocks::HalfPelPlanes halves_;
  ConstSamples thirds_[3][3];  // by the fraction down and across; from the border's corner on
  bool hasThirds_;
};

}  // namespace svq3
