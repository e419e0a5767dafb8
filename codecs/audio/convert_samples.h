#pragma once

#include <algorithm>
#include <span>

#include "support/avx2.h"
#include "support/types.h"

namespace audio {

// Converts as many samples as source and destination hold: convert(from, to) makes one sample of
// toBytes bytes from one of fromBytes.
template <std::size_t fromBytes, std::size_t toBytes, class Convert>
void ConvertSamples(std::span<const u8> source, std::span<u8> destination, Convert convert) {
  const auto loop = [](Convert convert, const u8* __restrict from, u8* __restrict to,
                       std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) convert(from + i * fromBytes, to + i * toBytes);
  };
  const std::size_t count = std::min(source.size() / fromBytes, destination.size() / toBytes);
  RunVectorized(loop, convert, source.data(), destination.data(), count);
}

}  // namespace audio
