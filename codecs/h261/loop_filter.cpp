/*
 * Smooths the 8 x 8 blocks of a macroblock with SSE2, a row of eight 16-bit samples at a time. The
 * constructor filters straight into the object's own samples and Blocks hands out pointers to
 * them, so the object must outlive what Blocks returns.
 */
#include "codecs/h261/loop_filter.h"

#include <emmintrin.h>

namespace h261 {
namespace {

using macroblocks::kBlocksInMacroblock;
using macroblocks::kBlockSize;

__m128i OneTwoOne(__m128i before, __m128i here, __m128i after) {
  return _mm_add_epi16(_mm_add_epi16(before, after), _mm_add_epi16(here, here));
}

// Four times the filtered row.
__m128i AlongRow(__m128i row) {
  const __m128i inner = _mm_setr_epi16(0, -1, -1, -1, -1, -1, -1, 0);
  const __m128i smooth = OneTwoOne(_mm_slli_si128(row, 2), row, _mm_srli_si128(row, 2));
  return _mm_or_si128(_mm_and_si128(inner, smooth),
                      _mm_andnot_si128(inner, _mm_slli_epi16(row, 2)));
}

void FilterBlock(macroblocks::ConstSamples block, u8* filtered) {
  __m128i rows[kBlockSize];
  for (int y = 0; y < kBlockSize; ++y) rows[y] = macroblocks::WideRow(block, y);

  const auto filteredRow = [&](int y) {
    // The top and bottom rows serve as their own neighbours, which gives 4 times the row. With the
    // factor 4 of AlongRow the sum is 16 times a sample, at most 255 * 16 + 8 = 4088, so 16 bits
    // are enough.
    const int reach = y > 0 && y < kBlockSize - 1;
    const __m128i sums = AlongRow(OneTwoOne(rows[y - reach], rows[y], rows[y + reach]));
    return _mm_srli_epi16(_mm_add_epi16(sums, _mm_set1_epi16(8)), 4);
  };
  // The aligned store relies on samples_ being aligned to 16 bytes.
  for (int y = 0; y < kBlockSize; y += 2)
    _mm_store_si128(reinterpret_cast<__m128i*>(filtered + y * kBlockSize),
                    _mm_packus_epi16(filteredRow(y), filteredRow(y + 1)));
}

}  // namespace

FilteredPrediction::FilteredPrediction(const macroblocks::MacroblockSamples& unfiltered) {
  for (int b = 0; b < kBlocksInMacroblock; ++b) FilterBlock(unfiltered[b], samples_[b]);
}

macroblocks::MacroblockSamples FilteredPrediction::Blocks() const {
  macroblocks::MacroblockSamples blocks;
  for (int b = 0; b < kBlocksInMacroblock; ++b) blocks[b] = {samples_[b], kBlockSize};
  return blocks;
}

}  // namespace h261
