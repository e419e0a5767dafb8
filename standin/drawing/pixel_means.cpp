/*
 * Makes a row of means in two steps: AddRow gathers weighted source rows in sums_, then Take
 * brings these down to bytes and weighs neighbours into each column. BeginColumn must come before
 * AddPixel for the same column, since shares are placed relative to its first pixel. Take also
 * clears the sums for the next row.
 */
#include "standin/drawing/pixel_means.h"

#include <emmintrin.h>

#include "support/avx2.h"

// Columns are made in pairs.
PixelMeans::PixelMeans(std::size_t sourceWidth, std::size_t width)
    : sums_(sizeof(Argb) * sourceWidth),
      row_(sourceWidth),
      means_(width + width % 2),
      firsts_(means_.size()) {}

void PixelMeans::AddPixel(std::size_t column, std::size_t pixel, int share) {
  // Shares lie in layers, one per column in each: with 4 columns, the second pixel of column 1 is
  // at 1 * 4 + 1 = 5.
  const std::size_t at = (pixel - firsts_[column]) * means_.size() + column;
  if (at >= shares_.size()) {
    shares_.resize(shares_.size() + means_.size());
    row_.emplace_back();  // columns with fewer pixels than others read on, without effect
  }
  shares_[at].fill(static_cast<u16>(share));
}

void PixelMeans::AddRow(std::span<const Argb> row, int share) {
  RunVectorized(
      [](const u8* __restrict samples, u16* __restrict sums, std::size_t count, int weight) {
        for (std::size_t i = 0; i < count; ++i)
          sums[i] = static_cast<u16>(sums[i] + samples[i] * weight);
      },
      reinterpret_cast<const u8*>(row.data()), sums_.data(), sums_.size(), share);
}

std::span<const Argb> PixelMeans::Take() {
  RunVectorized(
      [](u16* __restrict sums, u8* __restrict samples, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) {
          // Shares of 256 in all give at most 255 * 256 = 65280, and adding half before dividing
          // rounds to the nearest.
          samples[i] = static_cast<u8>((sums[i] + kWhole / 2) / kWhole);
          sums[i] = 0;
        }
      },
      sums_.data(), reinterpret_cast<u8*>(row_.data()), sums_.size());

  // With an odd width the last pair has a spare column without shares, so the span returned is one
  // longer than the width.
  for (std::size_t x = 0; x < means_.size(); x += 2) {
    const Argb *left = &row_[firsts_[x]], *right = &row_[firsts_[x + 1]];
    __m128i sums = _mm_set1_epi16(kWhole / 2);
    for (std::size_t at = x; at < shares_.size(); at += means_.size()) {
      const __m128i pair = _mm_unpacklo_epi32(_mm_loadu_si32(left++), _mm_loadu_si32(right++));
      const __m128i shares = _mm_loadu_si128(reinterpret_cast<const __m128i*>(&shares_[at]));
      const __m128i samples = _mm_unpacklo_epi8(pair, _mm_setzero_si128());
      sums = _mm_add_epi16(sums, _mm_mullo_epi16(samples, shares));
    }
    const __m128i samples = _mm_srli_epi16(sums, 8);
    _mm_storeu_si64(&means_[x], _mm_packus_epi16(samples, samples));
  }
  return means_;
}
