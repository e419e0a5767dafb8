#pragma once

#include <emmintrin.h>

#include "support/types.h"

// Eight 16-bit or four 32-bit numbers at a time. The types take the usual operators; what those
// don't offer stands here. SSE2 is all it needs, which every processor has that runs this library.
namespace dv {

using I16x8 = i16 __attribute__((vector_size(16)));
using U16x8 = u16 __attribute__((vector_size(16)));
using I32x4 = i32 __attribute__((vector_size(16)));

inline I16x8 Load(const i16* from) {
  return (I16x8)_mm_load_si128(reinterpret_cast<const __m128i*>(from));
}
inline void Store(i16* to, I16x8 values) {
  _mm_store_si128(reinterpret_cast<__m128i*>(to), (__m128i)values);
}

inline U16x8 Load(const u16* from) {
  return (U16x8)_mm_load_si128(reinterpret_cast<const __m128i*>(from));
}

inline I16x8 Min(I16x8 a, I16x8 b) { return (I16x8)_mm_min_epi16((__m128i)a, (__m128i)b); }
inline I16x8 Max(I16x8 a, I16x8 b) { return (I16x8)_mm_max_epi16((__m128i)a, (__m128i)b); }

// Sums held to 16 bits.
inline I16x8 AddSaturated(I16x8 a, I16x8 b) {
  return (I16x8)_mm_adds_epi16((__m128i)a, (__m128i)b);
}

// The upper 16 bits of the products.
inline I16x8 MultiplyHigh(I16x8 a, I16x8 b) {
  return (I16x8)_mm_mulhi_epi16((__m128i)a, (__m128i)b);
}

inline U16x8 MultiplyHigh(U16x8 a, U16x8 b) {
  return (U16x8)_mm_mulhi_epu16((__m128i)a, (__m128i)b);
}

// The sums of neighbouring products.
inline I32x4 MultiplyAdd(I16x8 a, I16x8 b) { return (I32x4)_mm_madd_epi16((__m128i)a, (__m128i)b); }

// a x factor / 32768, rounded: (a x factor + 2^14) >> 15.
inline I16x8 MultiplyRounded(I16x8 a, i16 factor) {
  const __m128i factors = _mm_set1_epi16(factor);
  const __m128i high = _mm_mulhi_epi16((__m128i)a, factors);
  const __m128i low = _mm_srli_epi16(_mm_mullo_epi16((__m128i)a, factors), 14);
  const __m128i carry = _mm_avg_epu16(low, _mm_setzero_si128());
  return (I16x8)_mm_add_epi16(_mm_add_epi16(high, high), carry);
}
inline i32 MultiplyRounded(i32 a, i16 factor) { return (a * factor + (1 << 14)) >> 15; }

// All eight numbers, held to 16 bits.
inline I16x8 Narrow(I32x4 a, I32x4 b) { return (I16x8)_mm_packs_epi32((__m128i)a, (__m128i)b); }

// One number from all eight, by an operation that takes them in any order.
template <class Operation>
i16 Fold(I16x8 values, Operation operation) {
  values = operation(values, __builtin_shufflevector(values, values, 4, 5, 6, 7, 0, 1, 2, 3));
  values = operation(values, __builtin_shufflevector(values, values, 2, 3, 0, 1, 6, 7, 4, 5));
  values = operation(values, __builtin_shufflevector(values, values, 1, 0, 3, 2, 5, 4, 7, 6));
  return values[0];
}

template <class Vector>
void Transpose(Vector (&m)[8]) {
  const auto low = [](__m128i a, __m128i b) { return _mm_unpacklo_epi16(a, b); };
  const auto high = [](__m128i a, __m128i b) { return _mm_unpackhi_epi16(a, b); };
  // Interleaving the rows i and i + 4 three times carries every index bit to its new place.
  for (int pass = 0; pass < 3; ++pass) {
    __m128i mixed[8];
    for (int i = 0; i < 4; ++i) {
      mixed[2 * i] = low((__m128i)m[i], (__m128i)m[i + 4]);
      mixed[2 * i + 1] = high((__m128i)m[i], (__m128i)m[i + 4]);
    }
    for (int i = 0; i < 8; ++i) m[i] = (Vector)mixed[i];
  }
}

}  // namespace dv
