/*
 * Reverses the bytes inside each pixel, with a shuffle of 16 bytes at a time where the processor
 * has SSSE3. The vector loop answers how many bytes it finished, a whole number of pixels, and the
 * plain loop goes on from there to the end.
 */
#include "codecs/pixels/pixel_bytes.h"

#include <tmmintrin.h>

#include <array>

#include "support/cpu.h"

namespace pixels {

namespace {

// Converts as many whole pixels at a time as 16 bytes hold, and answers the bytes converted.
__attribute__((target("ssse3"))) std::size_t ReverseBlocks(std::span<const u8> pixels,
                                                           std::size_t pixelBytes, u8* reversed) {
  const std::size_t step = 16 / pixelBytes * pixelBytes;
  alignas(16) std::array<u8, 16> order{};
  // For 3-byte pixels step is 15 and the order is 2 1 0, 5 4 3 and so on to 14 13 12. The
  // sixteenth entry stays 0.
  for (std::size_t i = 0; i < step; ++i)
    order[i] = static_cast<u8>(i / pixelBytes * pixelBytes + pixelBytes - 1 - i % pixelBytes);
  const __m128i shuffle = _mm_load_si128(reinterpret_cast<const __m128i*>(order.data()));
  std::size_t at = 0;
  // All 16 bytes are stored even if step is 15. The surplus byte belongs to the next pixel, which
  // a later turn or the plain loop writes again.
  for (; pixels.size() - at >= 16; at += step) {
    const __m128i block = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&pixels[at]));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(reversed + at), _mm_shuffle_epi8(block, shuffle));
  }
  return at;
}

}  // namespace

void ReversePixelBytes(std::span<const u8> pixels, std::size_t pixelBytes, std::span<u8> reversed) {
  const std::size_t done =
      CpuLevel() >= Cpu::kSsse3 ? ReverseBlocks(pixels, pixelBytes, reversed.data()) : 0;
  plain::ReversePixelBytes(pixels.subspan(done), pixelBytes, reversed.subspan(done));
}

void plain::ReversePixelBytes(std::span<const u8> pixels, std::size_t pixelBytes,
                              std::span<u8> reversed) {
  for (std::size_t at = 0; at < pixels.size(); at += pixelBytes)
    for (std::size_t i = 0; i < pixelBytes; ++i) reversed[at + i] = pixels[at + pixelBytes - 1 - i];
}

}  // namespace pixels
