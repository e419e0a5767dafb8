/*
 * Turns codebook entries into palette indices, with the colours kept as vectors so that
 * EntrySearch can find the nearest.
 */
#include "codecs/vq/palette.h"

#include "codecs/vq/planes.h"
#include "support/numbers.h"

namespace vq {
namespace {

Vectors AsVectors(std::span<const pixels::Colour> colours) {
  Vectors vectors;
  for (const pixels::Colour& colour : colours)
    vectors.push_back({{colour.red, colour.green, colour.blue, 0}});
  return vectors;
}

}  // namespace

// search_ is built from colours_, which must therefore be declared first.
Palette::Palette(std::span<const pixels::Colour> colours)
    : colours_(AsVectors(colours)), search_(colours_) {}

std::array<u8, 4> Palette::IndicesOf(const Vector& entry) const {
  const int u = entry.u - kNoChroma, v = entry.v - kNoChroma;
  const int fromLuma[] = {2 * v, -(2 * v + u) / 2, 2 * u};
  int missed[3] = {};
  std::array<u8, 4> indices;
  for (int pixel = 0; pixel < 4; ++pixel) {
    Vector wanted;
    for (int i = 0; i < 3; ++i)
      wanted.luma[i] = Saturate<u8>(entry.luma[pixel] + fromLuma[i] + missed[i]);
    indices[pixel] = static_cast<u8>(search_.Find(wanted).entry);
    // Measured from the saturated value, so what clipping cut off is not carried on. Wanting 100
    // and getting 90 adds 10 to the next pixel.
    for (int i = 0; i < 3; ++i) missed[i] = wanted.luma[i] - colours_[indices[pixel]].luma[i];
  }
  return indices;
}

}  // namespace vq
