/*
 * Runs random blocks through the vector form and the plain form of the inverse DCT and demands
 * exactly the same samples, in both modes and all sizes.
 */
#include "codecs/dv/decoder/inverse_dct.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace dv {
namespace {

TEST(DvInverseDct, TheFastFormGivesThePlainFormsSamples) {
  std::mt19937 random(3);
  for (const DctMode mode : {DctMode::k88, DctMode::k248})
    for (const PictureSize size : {PictureSize::kFull, PictureSize::kField, PictureSize::kHalf})
      for (const int range : {1, 100, 3000, 32767}) {  // the last overflows, as damaged frames do
        std::uniform_int_distribution<int> coefficient(-range, range);
        for (int i = 0; i < 200; ++i) {
          DecodedBlock fast{};
          fast.mode = mode;
          // Anything but 1 avoids the shortcut for flat blocks, which looks at the DC alone.
          fast.next = 64;
          for (i16& value : fast.values) value = static_cast<i16>(coefficient(random));
          DecodedBlock plain = fast;
          InverseDct(fast, size);
          PlainInverseDct(plain, size);
          const int rows = size == PictureSize::kFull ? 8 : 4;
          // In the half size the fast form fills columns 4 to 7 too and the plain form does not,
          // so they are left out.
          const int columns = size == PictureSize::kHalf ? 4 : 8;
          for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
              ASSERT_EQ(fast.values[8 * row + column], plain.values[8 * row + column])
                  << row << "," << column << " of range " << range;
        }
      }
}

}  // namespace
}  // namespace dv
