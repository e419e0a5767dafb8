/*
 * Makes test pictures and carries them over to the types of the reference decoders, where they can
 * be compared. Planes are filled from a seed or converted from film frames, copied without their
 * border, and measured by squared difference. The inverse transform is wrapped so that it takes
 * levels as a decoder reads them.
 */
#include "codecs/macroblocks/pictures_testing.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "codecs/macroblocks/source_conversion.h"

namespace macroblocks {

OwnedPlane<u8> RandomPlane(PlaneLayout layout, u32 seed) {
  OwnedPlane<u8> plane(layout);
  std::mt19937 random(seed);
  std::generate_n(plane.WithBorder().first, layout.SampleCount(),
                  [&] { return static_cast<u8>(random()); });
  return plane;
}

OwnedPicture Converted(const film::Frame& frame) {
  OwnedPicture picture({MacroblocksFor(frame.width) * kMacroblockSize,
                        MacroblocksFor(frame.height) * kMacroblockSize});
  ConvertSource(frame.Pixels(), picture);
  return picture;
}

reference::Plane CopyOf(const ConstPlane& plane) {
  reference::Plane copy(plane.width, plane.height);
  Copy(plane, {copy.samples.data(), copy.width}, plane.width, plane.height);
  return copy;
}

reference::Planes CopyOf(const ConstPicture& picture) {
  return {CopyOf(picture.luma), CopyOf(picture.cb), CopyOf(picture.cr)};
}

f64 MeanSquareDifference(const reference::Plane& a, const reference::Plane& b) {
  const int width = std::min(a.width, b.width), height = std::min(a.height, b.height);
  i64 sum = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) sum += (a.At(x, y) - b.At(x, y)) * (a.At(x, y) - b.At(x, y));
  return static_cast<f64>(sum) / (width * height);
}

f64 Psnr(const reference::Plane& a, const reference::Plane& b) {
  // Equal planes have a difference of 0, and the floating-point division then makes the result
  // infinite.
  return 10 * std::log10(255 * 255 / MeanSquareDifference(a, b));
}

reference::Block LibraryInverse(const reference::Block& levels, int quantiser, bool intra,
                                PassOrder order) {
  Block block;
  std::ranges::transform(levels, block.begin(), [&](int level) {
    // The same as 2 x quantiser x |level| + LevelOffset(quantiser): level 3 gives 8 x 7 - 1 = 55
    // at quantiser 8, and 5 x 7 = 35 at quantiser 5.
    const int magnitude = quantiser * (2 * std::abs(level) + 1) - (quantiser % 2 == 0);
    return static_cast<i16>(level > 0 ? magnitude : level < 0 ? -magnitude : 0);
  });
  // The first level of an intra block is the mean itself, which no quantiser scales, so it
  // replaces what the loop made of it.
  if (intra) block[0] = static_cast<i16>(8 * levels[0]);
  InverseDct(block, order);
  reference::Block samples;
  std::ranges::copy(block, samples.begin());
  return samples;
}

}  // namespace macroblocks
