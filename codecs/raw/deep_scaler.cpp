/*
 * Scales rows of big-endian 16-bit samples by linear interpolation, eight samples at a time. The
 * constructor works out which two source pixels a new pixel lies between, and at what fraction.
 * Blend has Stretch widen the upper and the lower row into native order, or takes them from an
 * earlier call, mixes the two and swaps the result back to big-endian. Stretched rows are known by
 * number alone, so EnterFrame has to come before the rows of another frame.
 */
#include "codecs/raw/deep_scaler.h"

#include <algorithm>
#include <cstring>

#include "codecs/raw/sse2.h"

namespace raw {
namespace {

constexpr std::size_t kVectorSamples = 8;

// (a * (65536 - fraction) + b * fraction) >> 16, which is a + floor((b - a) * fraction / 65536):
// the difference of the products' high words, less 1 when the low words borrow.
__m128i Mix(__m128i a, __m128i b, __m128i fraction) {
  const __m128i turn = _mm_set1_epi16(-0x8000);  // makes the signed comparison an unsigned one
  // A comparison gives -1 where it holds, so adding borrow takes the 1 away. With a = 1, b = 0 and
  // fraction 0x8000 both high words are 0, the low words are 0x8000 and 0, and the result is 1 + 0
  // - 1 = 0, the floor of one half.
  const __m128i borrow = _mm_cmpgt_epi16(_mm_xor_si128(_mm_mullo_epi16(a, fraction), turn),
                                         _mm_xor_si128(_mm_mullo_epi16(b, fraction), turn));
  const __m128i difference =
      _mm_sub_epi16(_mm_mulhi_epu16(b, fraction), _mm_mulhi_epu16(a, fraction));
  return _mm_add_epi16(_mm_add_epi16(a, difference), borrow);
}

template <int kPixelBytes>
void CopyNeighbours(const u8* row, const auto& columns, u16* left, u16* right) {
  for (const auto& column : columns) {
    std::memcpy(left, row + column.left, kPixelBytes);
    std::memcpy(right, row + column.right, kPixelBytes);
    left += kPixelBytes / 2;
    right += kPixelBytes / 2;
  }
}

}  // namespace

DeepRowScaler::DeepRowScaler(const Picture& picture, i32 width, Fixed step)
    : pixelBytes_(BytesPerPixel(picture.format)), pictureWidth_(picture.width), step_(step) {
  const std::size_t samplesPerPixel = static_cast<std::size_t>(pixelBytes_) / 2;
  const std::size_t count = static_cast<std::size_t>(width) * samplesPerPixel;
  // Rounded up to whole vectors, so that the loops need no remainder: 9 pixels of three samples
  // make 27, stored as 32.
  const std::size_t size = (count + kVectorSamples - 1) / kVectorSamples * kVectorSamples;
  for (Samples* samples :
       {&fractions_, &left_, &right_, &stretched_[0].samples, &stretched_[1].samples, &blended_})
    samples->resize(size);

  columns_.reserve(width);
  i64 position = 0;  // 16.16
  for (i32 x = 0; x < width; ++x, position += step) {
    const i32 last = picture.width - 1;
    // Doubling has step 0x8000: new pixel 3 stands at 0x18000, between pixels 1 and 2 with
    // fraction 0x8000. From the last pixel on, both neighbours are that pixel.
    const i32 left = static_cast<i32>(std::min<i64>(position >> 16, last));
    columns_.push_back({left * pixelBytes_, std::min(left + 1, last) * pixelBytes_});
    std::fill_n(&fractions_[x * samplesPerPixel], samplesPerPixel, static_cast<u16>(position));
  }
}

const u16* DeepRowScaler::Stretch(i32 number, const u8* row) {
  // Neighbouring numbers differ in their lowest bit, so stretching the lower row leaves the upper
  // one, which Blend still reads, in place.
  Stretched& stretched = stretched_[number & 1];
  u16* const samples = stretched.samples.data();
  if (stretched.number == number) return samples;
  stretched.number = number;

  switch (pixelBytes_) {
    case 2:
      CopyNeighbours<2>(row, columns_, left_.data(), right_.data());
      break;
    case 4:
      CopyNeighbours<4>(row, columns_, left_.data(), right_.data());
      break;
    case 6:
      CopyNeighbours<6>(row, columns_, left_.data(), right_.data());
      break;
    case 8:
      CopyNeighbours<8>(row, columns_, left_.data(), right_.data());
      break;
  }
  for (std::size_t i = 0; i < left_.size(); i += kVectorSamples) {
    StoreVector(samples + i, Mix(SwapSamples(LoadVector(&left_[i])),
                                 SwapSamples(LoadVector(&right_[i])), LoadVector(&fractions_[i])));
  }
  return samples;
}

const u8* DeepRowScaler::Blend(i32 number, const u8* upper, const u8* lower, u16 fraction) {
  const u16* const top = Stretch(number, upper);
  const u16* const bottom = lower == upper ? top : Stretch(number + 1, lower);
  const __m128i fractions = _mm_set1_epi16(static_cast<i16>(fraction));
  for (std::size_t i = 0; i < blended_.size(); i += kVectorSamples)
    StoreVector(&blended_[i],
                SwapSamples(Mix(LoadVector(top + i), LoadVector(bottom + i), fractions)));
  // Points into blended_, so the row lasts until the next call of Blend.
  return reinterpret_cast<const u8*>(blended_.data());
}

}  // namespace raw
