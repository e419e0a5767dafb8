#pragma once

#include <emmintrin.h>

#include <array>
#include <vector>

#include "support/types.h"

namespace vq {

// Two by two samples, of the picture or as an entry of a codebook. All values are 0 to 255.
struct Vector {
  std::array<i16, 4> luma{};  // row by row
  i16 u = 0, v = 0;
  i32 unused = 0;  // fills a register

  bool operator==(const Vector&) const = default;
};
using Vectors = std::vector<Vector>;

inline __m128i LanesOf(const Vector& vector) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(&vector));
}

inline int Brightness(const Vector& vector) {
  return vector.luma[0] + vector.luma[1] + vector.luma[2] + vector.luma[3];
}

// The sum of the squared differences. Those of chroma count for each of the four samples.
constexpr int kChromaWeight = 4;
inline int Distance(const Vector& a, const Vector& b) {
  const __m128i weights = _mm_setr_epi16(1, 1, 1, 1, kChromaWeight, kChromaWeight, 0, 0);
  const __m128i differences = _mm_sub_epi16(LanesOf(a), LanesOf(b));
  __m128i sums = _mm_madd_epi16(differences, _mm_mullo_epi16(differences, weights));
  sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(1, 0, 3, 2)));
  return _mm_cvtsi128_si32(_mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(2, 3, 0, 1))));
}

// In sums of distances a vector that lies far from everything counts no more than this.
constexpr int kFarDistance = INT16_MAX;

// The mean of some vectors; 32 bits hold the sums of as many as a frame has room for.
class Centroid {
 public:
  void Add(const Vector& vector) {
    const __m128i lanes = LanesOf(vector), zero = _mm_setzero_si128();
    luma_ += reinterpret_cast<Sums>(_mm_unpacklo_epi16(lanes, zero));
    chroma_ += reinterpret_cast<Sums>(_mm_unpackhi_epi16(lanes, zero));
    ++count_;
  }

  // All zero where there are none.
  Vector Mean() const {
    if (count_ == 0) return {};
    const auto mean = [&](u32 sum) { return static_cast<i16>((sum + count_ / 2) / count_); };
    return {{mean(luma_[0]), mean(luma_[1]), mean(luma_[2]), mean(luma_[3])},
            mean(chroma_[0]),
            mean(chroma_[1])};
  }

 private:
  using Sums = u32 __attribute__((vector_size(16)));

  Sums luma_{}, chroma_{};
  u32 count_ = 0;
};

}  // namespace vq
