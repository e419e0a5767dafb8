#pragma once

#include <gtest/gtest.h>

#include "codecs/macroblocks/pictures_testing.h"
#include "support/bit_writer.h"

// Checks what a compressor writes against the decoder that proves it.
namespace macroblocks {

// Hands the code to `read`, which must take all of it.
template <class Read>
auto ReadBack(BitCode code, Read read) {
  std::array<u8, 4> bytes;
  StoreBig(bytes.data(), code.bits << (32 - code.length));
  reference::Bits bits(bytes);
  const auto event = read(bits);
  EXPECT_EQ(bits.Position(), static_cast<int>(code.length));
  return event;
}

template <class Event>
Event EventOf(const reference::Codes<Event>& table, BitCode code) {
  return ReadBack(code, [&](reference::Bits& bits) { return table.Read(bits); });
}

// Between a decoder with the exact transform and the library's, so many predicted pictures after a
// key frame.
inline void ExpectLittleDrift(const reference::Planes& exact, const reference::Planes& own,
                              int predicted) {
  for (int p = 0; p < 3; ++p)
    if (predicted == 0)
      EXPECT_TRUE(std::ranges::equal(exact[p].samples, own[p].samples,
                                     [](int a, int b) { return std::abs(a - b) <= 1; }));
    else
      EXPECT_LT(MeanSquareDifference(exact[p], own[p]), 0.1 * predicted);
}

}  // namespace macroblocks
