/*
 * Converts 32-bit ARGB pixels to MCU samples with AVX2. Load spreads the channels of 8 pixels into
 * 16-bit pairs, Weigh turns them into one 32-bit sum a pixel, and Store narrows two such results
 * into a row of a block pair. PickAvx2InputRoutine returns null for other formats and does not
 * look at the processor, so its caller must check that first and have a fallback.
 */
#include <immintrin.h>

#include "codecs/jpeg/mcu_input.h"

#pragma GCC target("avx2")

// The formulas of mcu_input.cpp for 32-bit sources, 8 pixels at a time. A weight that does not fit
// into 16 bits is split over two products.
namespace jpeg {
namespace {

// 8 pixels, each as two pairs of 16-bit values.
struct Channels {
  // Green is in both pairs so that its weight can be split: 38443 exceeds the signed 16-bit limit
  // of 32767, but 19221 + 19222 does not.
  __m256i redGreen, greenBlue;
};

// What each 32-bit lane holds: a in its lower half, b in its upper one.
__m256i Pair(int a, int b) { return _mm256_set1_epi32(static_cast<u16>(a) | b * 65536); }

Channels Load(const u8* argb) {
  const __m256i pixels = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(argb));
  // An index of -1 makes a zero byte, which widens each channel to 16 bits. The shuffle works
  // within 128-bit halves, so both get the same pattern.
  const __m256i redGreen = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(1, -1, 2, -1, 5, -1, 6, -1, 9, -1, 10, -1, 13, -1, 14, -1));
  const __m256i greenBlue = _mm256_broadcastsi128_si256(
      _mm_setr_epi8(2, -1, 3, -1, 6, -1, 7, -1, 10, -1, 11, -1, 14, -1, 15, -1));
  return {_mm256_shuffle_epi8(pixels, redGreen), _mm256_shuffle_epi8(pixels, greenBlue)};
}

// redGreen x a + greenBlue x b + addend, each product the sum over a pair.
__m256i Weigh(const Channels& channels, __m256i a, __m256i b, int addend) {
  const __m256i sum = _mm256_add_epi32(_mm256_madd_epi16(channels.redGreen, a),
                                       _mm256_madd_epi16(channels.greenBlue, b));
  return _mm256_add_epi32(sum, _mm256_set1_epi32(addend));
}

__m256i Luminance(const Channels& channels) {
  // The 256 is subtracted before the shift, as 256 x 32768; being a multiple of 32768, it leaves
  // the rounding unchanged.
  const __m256i sum = Weigh(channels, Pair(19589, 19221), Pair(19222, 7497), 16384 - 256 * 32768);
  return _mm256_srai_epi32(sum, 15);
}

__m256i Cb(const Channels& channels) {
  // The weight 65536 does not fit into 16 bits. Blue already lies in the upper half of its lane,
  // which is blue x 65536, so masking out green is enough.
  const __m256i blue = _mm256_and_si256(channels.greenBlue, Pair(0, -1));
  const __m256i rest = Weigh(channels, Pair(-22112, -21712), Pair(-21712, 0), 32768);
  return _mm256_srai_epi32(_mm256_add_epi32(blue, rest), 16);
}

__m256i Cr(const Channels& channels) {
  // Red lies in the lower half; the shift multiplies it by 65536 and pushes green out of the lane.
  const __m256i red = _mm256_slli_epi32(channels.redGreen, 16);
  const __m256i rest = Weigh(channels, Pair(0, -27440), Pair(-27440, -10656), 32768);
  return _mm256_srai_epi32(_mm256_add_epi32(red, rest), 16);
}

// Stores 8 values into the left block's row and 8 into the right one's.
void Store(__m256i left, __m256i right, i16 (&row)[16]) {
  // The pack works within 128-bit halves and leaves left and right values interleaved in fours;
  // 0xD8 swaps the two middle quarters back into order.
  const __m256i packed = _mm256_permute4x64_epi64(_mm256_packs_epi32(left, right), 0xD8);
  // This store faults unless the row is aligned to 32 bytes.
  _mm256_store_si256(reinterpret_cast<__m256i*>(row), packed);
}

// Adds neighbours: 4 sums from left, then 4 from right.
__m256i AddPairs(__m256i left, __m256i right) {
  return _mm256_permute4x64_epi64(_mm256_hadd_epi32(left, right), 0xD8);
}

__m256i MeanOfPairs(__m256i left, __m256i right) {
  // Rounds as the plain 4:2:2 code does, (a + b + 1) >> 1.
  return _mm256_srai_epi32(_mm256_add_epi32(AddPairs(left, right), _mm256_set1_epi32(1)), 1);
}

void ReadArgbAsGray(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (auto& row : mcu.luminance[0].rows) {
    const __m256i sum = Weigh(Load(pixels), Pair(19589, 19221), Pair(19222, 7497), 32768);
    // The shift down by 16 drops the fraction before the doubling, which keeps results even as in
    // the plain routine.
    const __m256i gray = _mm256_slli_epi32(_mm256_srai_epi32(sum, 16), 1);
    Store(_mm256_sub_epi32(gray, _mm256_set1_epi32(256)), _mm256_setzero_si256(), row);
    pixels += rowBytes;
  }
}

void ReadArgb444(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (int row = 0; row < 8; ++row) {
    const Channels channels = Load(pixels);
    Store(Luminance(channels), _mm256_setzero_si256(), mcu.luminance[0].rows[row]);
    Store(Cb(channels), Cr(channels), mcu.chrominance.rows[row]);
    pixels += rowBytes;
  }
}

void ReadArgb422(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (int row = 0; row < 8; ++row) {
    // The right block starts 8 pixels, or 32 bytes, further on.
    const Channels left = Load(pixels), right = Load(pixels + 32);
    Store(Luminance(left), Luminance(right), mcu.luminance[0].rows[row]);
    Store(MeanOfPairs(Cb(left), Cb(right)), MeanOfPairs(Cr(left), Cr(right)),
          mcu.chrominance.rows[row]);
    pixels += rowBytes;
  }
}

void ReadArgb420(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu) {
  for (int row = 0; row < 8; ++row) {
    // Each chrominance row takes two luminance rows: row 5 fills rows 2 and 3 of the second pair.
    const auto luminance = &mcu.luminance[row / 4].rows[row % 4 * 2];
    const Channels upperLeft = Load(pixels), upperRight = Load(pixels + 32);
    Store(Luminance(upperLeft), Luminance(upperRight), luminance[0]);
    pixels += rowBytes;
    const Channels lowerLeft = Load(pixels), lowerRight = Load(pixels + 32);
    Store(Luminance(lowerLeft), Luminance(lowerRight), luminance[1]);
    pixels += rowBytes;

    // Sums of 2 x 2 pixels, rounded for a division by 4; they fit into 16 bits.
    const auto sum = [&](__m256i Channels::*pair) {
      // AddPairs adds whole 32-bit lanes, but a channel's sum is at most 4 x 255 = 1020, so
      // nothing carries from the lower half into the upper.
      const __m256i left = _mm256_add_epi16(upperLeft.*pair, lowerLeft.*pair);
      const __m256i right = _mm256_add_epi16(upperRight.*pair, lowerRight.*pair);
      return _mm256_add_epi16(AddPairs(left, right), _mm256_set1_epi16(2));
    };
    const Channels sums{sum(&Channels::redGreen), sum(&Channels::greenBlue)};
    const Channels means{_mm256_srli_epi16(sums.redGreen, 2), _mm256_srli_epi16(sums.greenBlue, 2)};
    // Masks choose which half keeps its unreduced sum: 0xAA the upper one, blue, and 0x55 the
    // lower one, red. Their weight is then 16384, which fits into 16 bits, and the 2 within the
    // sum does the rounding, so Weigh adds 0.
    const Channels forCb{means.redGreen, _mm256_blend_epi16(means.greenBlue, sums.greenBlue, 0xAA)};
    const Channels forCr{_mm256_blend_epi16(means.redGreen, sums.redGreen, 0x55), means.greenBlue};
    const __m256i cb = Weigh(forCb, Pair(-22112, -21712), Pair(-21712, 16384), 0);
    const __m256i cr = Weigh(forCr, Pair(16384, -27440), Pair(-27440, -10656), 0);
    Store(_mm256_srai_epi32(cb, 16), _mm256_srai_epi32(cr, 16), mcu.chrominance.rows[row]);
  }
}

}  // namespace

InputRoutine PickAvx2InputRoutine(SourceFormat format, Sampling sampling, bool gray) {
  if (format != SourceFormat::kArgb) return nullptr;
  // Like the plain choice, this ignores the sampling, as gray fills one block only.
  if (gray) return ReadArgbAsGray;
  switch (sampling) {
    case Sampling::k444:
      return ReadArgb444;
    case Sampling::k422:
      return ReadArgb422;
    default:
      return ReadArgb420;
  }
}

}  // namespace jpeg
