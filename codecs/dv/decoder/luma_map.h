#pragma once

#include <array>
#include <span>

#include "codecs/dv/decoder/pixel_format.h"

namespace dv {

// What becomes of a luma sample in the destination.
class LumaMap {
 public:
  // Samples from black (16) to white (235) are raised to the power of gamma.
  LumaMap(PixelFormat format, f64 gamma);

  void Apply(std::span<i16> samples) const;

 private:
  bool clampsOnly_;
  std::array<u8, 258> levels_;  // for samples -1 (all below 0) to 256 (all above 255)
};

}  // namespace dv
