#include "codecs/dv/decoder/luma_map.h"

#include <algorithm>
#include <cmath>

namespace dv {
namespace {

constexpr int kBlack = 16;
constexpr f64 kRange = 219;

// Below black the curve goes on mirrored and four times as steep, as long as there is room.
f64 Curve(f64 x, f64 gamma) { return x >= 0 ? std::pow(x, gamma) : -std::pow(-4 * x, gamma) / 4; }

}  // namespace

LumaMap::LumaMap(PixelFormat format, f64 gamma) {
  const bool blackIsZero = format == PixelFormat::kR408;
  clampsOnly_ = gamma == 1 && !blackIsZero;
  for (int sample = 0; sample < 256; ++sample) {
    const f64 level = kRange * Curve((sample - kBlack) / kRange, gamma) + kBlack;
    const int rounded = static_cast<int>(std::floor(std::clamp(level, 1.0, 254.0) + 0.5));
    levels_[sample + 1] = static_cast<u8>(blackIsZero ? std::max(rounded - kBlack, 0) : rounded);
  }
  levels_.front() = 1;
  levels_.back() = blackIsZero ? 239 : 254;
}

void LumaMap::Apply(std::span<i16> samples) const {
  if (clampsOnly_)
    for (i16& sample : samples) sample = std::clamp<i16>(sample, 1, 254);
  else
    for (i16& sample : samples) sample = levels_[std::clamp<i16>(sample, -1, 256) + 1];
}

}  // namespace dv
