/*
 * Blends random bytes and compares each with a plain calculation from a copy of the unblended
 * picture, in formats without alpha, with alpha last and with alpha first.
 */
#include "codecs/dv/decoder/line_blend.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace dv {
namespace {

TEST(DvLineBlend, MixesEachLineWithItsNeighboursButNotAlpha) {
  constexpr int kWidth = 8, kHeight = 5;
  for (const PixelFormat format : {PixelFormat::k2vuy, PixelFormat::kV408, PixelFormat::kR408}) {
    const int lineBytes = kWidth * BytesPerPixel(format), rowBytes = lineBytes + 3;
    std::mt19937 random(2);
    // Rows lie 3 bytes further apart than they are long, so words are read from unaligned places,
    // and the last row has no padding.
    std::vector<u8> before(rowBytes * kHeight - 3);
    std::ranges::generate(before, [&] { return static_cast<u8>(random()); });
    std::vector<u8> after = before;
    BlendLines(format, {after, static_cast<std::size_t>(rowBytes)}, kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < lineBytes; ++x) {
        const auto at = [&](int line) {
          return before[std::clamp(line, 0, kHeight - 1) * rowBytes + x];
        };
        const bool alpha = (format == PixelFormat::kV408 && x % 4 == 3) ||
                           (format == PixelFormat::kR408 && x % 4 == 0);
        // Each term is truncated by itself, as in Blend: three lines of 255 give 63 + 127 + 63 =
        // 253.
        const int expected = alpha ? at(y) : at(y - 1) / 4 + at(y) / 2 + at(y + 1) / 4;
        ASSERT_EQ(after[y * rowBytes + x], expected) << x << "," << y;
      }
  }
}

}  // namespace
}  // namespace dv
