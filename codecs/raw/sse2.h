#pragma once

#include <emmintrin.h>

namespace raw {

inline __m128i LoadVector(const void* from) {
  return _mm_loadu_si128(static_cast<const __m128i*>(from));
}

inline void StoreVector(void* to, __m128i vector) {
  _mm_storeu_si128(static_cast<__m128i*>(to), vector);
}

// Turns 16-bit samples from big-endian to native order, and back.
inline __m128i SwapSamples(__m128i samples) {
  return _mm_or_si128(_mm_slli_epi16(samples, 8), _mm_srli_epi16(samples, 8));
}

}  // namespace raw
