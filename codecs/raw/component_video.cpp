#include "codecs/raw/component_video.h"

#include <algorithm>

#include "codecs/raw/sse2.h"

namespace raw {
namespace {

// ITU-R BT.601, with luma from 0 to 219, to full-range colour.
struct ComponentVideoMatrix {
  f32 luma, redFromRed, greenFromBlue, greenFromRed, blueFromBlue;
};
constexpr ComponentVideoMatrix kMatrix{1.164382815361023f, 1.5960273742675781f,
                                       -0.3917617201805115f, -0.8129687309265137f,
                                       2.01723051071167f};

u8 ClampFloatToByte(f32 value) { return static_cast<u8>(std::clamp(value, 0.0f, 255.0f)); }

// The sums are exact in double precision and rounded once.
void ConvertR408Pixel(const u8* from, u8* to) {
  const f64 luma = from[1] * f64{kMatrix.luma};
  const f64 blue = from[2] - 128, red = from[3] - 128;
  to[0] = from[0];
  to[1] = ClampFloatToByte(static_cast<f32>(luma + red * kMatrix.redFromRed));
  to[2] = ClampFloatToByte(
      static_cast<f32>(luma + blue * kMatrix.greenFromBlue + red * kMatrix.greenFromRed));
  to[3] = ClampFloatToByte(static_cast<f32>(luma + blue * kMatrix.blueFromBlue));
}

// A product that single precision can hold exactly, in two parts: the weight's first 12 bits behind
// the point, and the rest. Products with 8-bit samples, and sums of them, stay exact in each part.
// Only the addition of both parts rounds, as ConvertR408Pixel does.
struct Exact {
  __m128 high, low;

  friend Exact operator+(Exact a, Exact b) {
    return {_mm_add_ps(a.high, b.high), _mm_add_ps(a.low, b.low)};
  }
};

Exact Multiply(__m128 samples, f32 weight) {
  const f32 high = static_cast<f32>(static_cast<i32>(weight * 4096)) / 4096;
  return {_mm_mul_ps(samples, _mm_set1_ps(high)), _mm_mul_ps(samples, _mm_set1_ps(weight - high))};
}

__m128i Truncate(Exact sum) { return _mm_cvttps_epi32(_mm_add_ps(sum.high, sum.low)); }

__m128i ConvertFourR408Pixels(__m128i pixels) {
  const __m128i byte = _mm_set1_epi32(0xFF), neutral = _mm_set1_epi32(128);
  const __m128 y = _mm_cvtepi32_ps(_mm_and_si128(_mm_srli_epi32(pixels, 8), byte));
  const __m128 blue =
      _mm_cvtepi32_ps(_mm_sub_epi32(_mm_and_si128(_mm_srli_epi32(pixels, 16), byte), neutral));
  const __m128 red = _mm_cvtepi32_ps(_mm_sub_epi32(_mm_srli_epi32(pixels, 24), neutral));

  const Exact luma = Multiply(y, kMatrix.luma);
  const __m128i a = _mm_and_si128(pixels, byte);
  const __m128i r = Truncate(luma + Multiply(red, kMatrix.redFromRed));
  const __m128i g =
      Truncate(luma + Multiply(blue, kMatrix.greenFromBlue) + Multiply(red, kMatrix.greenFromRed));
  const __m128i b = Truncate(luma + Multiply(blue, kMatrix.blueFromBlue));
  // Packing clamps. It leaves four of each component together: a, g, r, b.
  const __m128i planes = _mm_packus_epi16(_mm_packs_epi32(a, g), _mm_packs_epi32(r, b));
  const __m128i pairs = _mm_unpacklo_epi8(planes, _mm_srli_si128(planes, 8));
  return _mm_unpacklo_epi16(pairs, _mm_srli_si128(pairs, 8));
}

// (alpha - 16) * 255 / 219 to the nearest, 0 to 255.
u8 FullRangeAlpha(u8 alpha) {
  const int level = std::clamp(alpha - 16, 0, 219);
  return static_cast<u8>((level * 255 + 109) / 219);
}

void ConvertV408Pixel(const u8* from, u8* to) {
  const u8 pixel[4] = {FullRangeAlpha(from[3]), static_cast<u8>(std::max(from[1] - 16, 0)), from[0],
                       from[2]};
  std::copy_n(pixel, 4, to);
}

__m128i ConvertFourV408Pixels(__m128i pixels) {
  const __m128i black = _mm_set1_epi32(0x10001000);  // below luma and alpha
  const __m128i levels = _mm_subs_epu8(pixels, black);
  // FullRangeAlpha without its division: level + level * 36 / 219, the quotient in 16 bits behind
  // the point. The high word of each pair is 1, which adds the half for rounding.
  const __m128i level = _mm_min_epi16(_mm_srli_epi32(levels, 24), _mm_set1_epi32(219));
  const __m128i pair = _mm_or_si128(level, _mm_set1_epi32(0x10000));
  const __m128i more = _mm_madd_epi16(pair, _mm_set1_epi32(0x7FFF << 16 | 36 * 65536 / 219));
  const __m128i alpha = _mm_add_epi32(level, _mm_srli_epi32(more, 16));
  const __m128i blue = _mm_slli_epi32(pixels, 16);
  const auto only = [](__m128i value, u32 bits) {
    return _mm_and_si128(value, _mm_set1_epi32(static_cast<i32>(bits)));
  };
  return _mm_or_si128(
      _mm_or_si128(alpha, only(levels, 0xFF00)),
      _mm_or_si128(only(blue, 0xFF0000), only(_mm_slli_epi32(pixels, 8), 0xFF000000)));
}

template <auto kConvertFour, auto kConvertPixel>
void ConvertRow(const u8* source, u8* destination, i32 width) {
  i32 x = 0;
  for (; x + 4 <= width; x += 4)
    StoreVector(destination + x * 4, kConvertFour(LoadVector(source + x * 4)));
  for (; x < width; ++x) kConvertPixel(source + x * 4, destination + x * 4);
}

}  // namespace

Status DrawComponentVideo(const Picture& picture, std::span<const u8> data, u8* destination,
                          std::ptrdiff_t destinationRowBytes) {
  if (!picture.IsIn(std::ssize(data))) return kDamagedData;
  const auto convert = picture.format == kV408
                           ? ConvertRow<ConvertFourV408Pixels, ConvertV408Pixel>
                           : ConvertRow<ConvertFourR408Pixels, ConvertR408Pixel>;
  for (i32 row = 0; row < picture.height; ++row) {
    convert(data.data() + std::ptrdiff_t{row} * picture.rowBytes,
            destination + row * destinationRowBytes, picture.width);
  }
  return kSuccess;
}

}  // namespace raw
