#include "codecs/audio/g711.h"

#include <bit>
#include <cstdlib>

#include "codecs/audio/convert_samples.h"
#include "support/byte_order.h"

namespace audio {
namespace {

// The segment (3 bits) and the four bits below the highest set bit, for magnitudes from 128 up.
// That is how a float holds a number: exponent, then mantissa. No search for the highest bit is
// needed, and the compiler vectorizes it.
i32 SegmentAndMantissa(i32 magnitude) {
  const i32 bits = std::bit_cast<i32>(static_cast<f32>(magnitude));
  return (bits >> 19) - ((127 + 7) << 4);
}

}  // namespace

void EncodeALaw(std::span<const u8> pcm, std::span<u8> codes) {
  ConvertSamples<2, 1>(pcm, codes, [](const u8* from, u8* to) {
    const i32 sample = LoadLittle<i16>(from);
    const i32 absolute = std::abs(sample);
    const i32 magnitude = absolute - (absolute >> 15);  // 32768 counts as 32767
    // Segment 0 has the step size of segment 1: it is coded as that one and moved down.
    const i32 lift = magnitude < 256 ? 256 : 0;
    const i32 code = SegmentAndMantissa(magnitude + lift) - (lift >> 4);
    *to = static_cast<u8>((sample < 0 ? 0x80 : 0) | code) ^ 0xD5;
  });
}

void EncodeMuLaw(std::span<const u8> pcm, std::span<u8> codes) {
  ConvertSamples<2, 1>(pcm, codes, [](const u8* from, u8* to) {
    constexpr i32 kBias = 132, kMost = 32635;
    const i32 sample = LoadLittle<i16>(from);
    const i32 magnitude = std::min(std::abs(sample), kMost) + kBias;
    const u8 code = ~static_cast<u8>((sample < 0 ? 0x80 : 0) | SegmentAndMantissa(magnitude));
    *to = code == 0 ? 2 : code;  // 0 is kept free: some lines take it for a lost signal
  });
}

}  // namespace audio
