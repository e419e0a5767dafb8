/*
 * Converts rows of big-endian 16-bit samples to 8-bit pixels, or copies them when the destination
 * has the source's format. PickDeepRowConverter turns the formats and the dither flag into one
 * template instance, so the pixel loops make no such choices. Colour goes through ConvertInFours,
 * which handles groups of four with SSE2 and leaves the rest to ConvertPlain; both must give the
 * same bytes, or pixels would change with the length of a row. Gray has a loop of its own.
 */
#include "codecs/raw/deep_converter.h"

#include <algorithm>

#include "codecs/pixels/format.h"
#include "codecs/raw/format.h"
#include "codecs/raw/sse2.h"

namespace raw {
namespace {

// A 16-bit sample in 8 bits: its high byte, after the dither value was added when there is one.
template <bool kDithered>
u8 Reduce(u16 sample, i16 dither) {
  // The sum is an int and can't wrap: 0xFFFF + 127 shifts down to 256 and is clamped to 255, while
  // 0 - 127 shifts to -1 and becomes 0.
  if constexpr (kDithered)
    return static_cast<u8>(std::clamp((sample + dither) >> 8, 0, 255));
  else
    return static_cast<u8>(sample >> 8);
}

template <FourCC kSource, bool kDithered>
pixels::Colour ReadColour(const u8* from, i16 dither) {
  // Samples are stored alpha first, and the colour takes alpha, red, green, blue. The alpha that
  // kRgb16 lacks is a plain 255, which no dither value touches; stored alpha is dithered like the
  // colours.
  const auto sample = [=](int index) {
    return Reduce<kDithered>(LoadBig<u16>(from + 2 * index), dither);
  };
  if constexpr (kSource == kGrayAlpha16) {
    const u8 gray = sample(1);
    return {sample(0), gray, gray, gray};
  } else if constexpr (kSource == kRgb16) {
    return {255, sample(0), sample(1), sample(2)};
  } else {
    return {sample(0), sample(1), sample(2), sample(3)};
  }
}

template <FourCC kSource, FourCC kDestination, bool kDithered>
void ConvertPlain(const u8* source, u8* destination, int count, const i16* dither) {
  constexpr int kSourceBytes = BytesPerPixel(kSource);
  constexpr int kDestinationBytes = pixels::BytesPerPixel(kDestination);
  for (int x = 0; x < count; ++x) {
    // The dither value is read even when it isn't used, so the pointer must lead to count values
    // in the undithered case too.
    const pixels::Colour colour =
        ReadColour<kSource, kDithered>(source + x * kSourceBytes, dither[x]);
    pixels::StorePixel<kDestinationBytes>(destination + x * kDestinationBytes,
                                          pixels::PackPixel(kDestination, colour));
  }
}

// Four pixels in two registers, each sample in 16 bits: alpha, red, green, blue.
struct FourPixels {
  // The first pixel is in the low half of firstTwo, with its alpha in the lowest 16 bits.
  __m128i firstTwo, lastTwo;
};

// The samples stay big-endian. 'b48r' leaves its colours where alpha should be.
template <FourCC kSource>
FourPixels LoadFour(const u8* from) {
  if constexpr (kSource == kArgb16) {
    return {LoadVector(from), LoadVector(from + 16)};
  } else if constexpr (kSource == kRgb16) {
    // 24 bytes in two loads that overlap. A shift brings one pixel of each into place, a shuffle
    // the other.
    const __m128i first = _mm_slli_si128(LoadVector(from), 2);
    const __m128i last = _mm_srli_si128(LoadVector(from + 8), 2);
    // With samples R0 to B3, first now holds 0 R0 G0 B0, R1 G1 B1 R2, and last holds B1 R2 G2 B2,
    // R3 G3 B3 0. Rotating the upper halves gives R2 R1 G1 B1 and 0 R3 G3 B3, so each pixel's
    // colours stand in the last three places.
    return {_mm_shufflehi_epi16(first, _MM_SHUFFLE(2, 1, 0, 3)),
            _mm_shufflehi_epi16(last, _MM_SHUFFLE(2, 1, 0, 3))};
  } else {
    // Each pixel comes in doubled, as A G A G; picking places 0, 1, 1, 1 makes it A G G G.
    const auto spreadGray = [](__m128i twoPixels) {
      return _mm_shufflehi_epi16(_mm_shufflelo_epi16(twoPixels, _MM_SHUFFLE(1, 1, 1, 0)),
                                 _MM_SHUFFLE(1, 1, 1, 0));
    };
    const __m128i four = LoadVector(from);
    return {spreadGray(_mm_unpacklo_epi32(four, four)), spreadGray(_mm_unpackhi_epi32(four, four))};
  }
}

// The 8-bit results, each in the low byte of its sample's place.
__m128i HighBytes(__m128i bigEndian) { return _mm_and_si128(bigEndian, _mm_set1_epi16(0xFF)); }

__m128i DitheredHighBytes(__m128i bigEndian, __m128i dither) {
  const __m128i samples = SwapSamples(bigEndian);
  // With the top bit turned over, the saturating signed addition clamps as unsigned samples need.
  const __m128i turn = _mm_set1_epi16(-0x8000);
  // Agrees with Reduce: 0xFFFF turns into 0x7FFF, stays there when 127 is added, and turns back
  // into 0xFFFF. Likewise 0 less 127 stays 0.
  const __m128i sum = _mm_xor_si128(_mm_adds_epi16(_mm_xor_si128(samples, turn), dither), turn);
  return _mm_srli_epi16(sum, 8);
}

template <FourCC kDestination>
__m128i Arrange(__m128i samples) {
  // _MM_SHUFFLE names the highest place first, so (0, 1, 2, 3) puts blue lowest and alpha highest.
  // The last order, red, green, blue, alpha, serves kRgb as well, where the alpha behind each
  // pixel is then dropped.
  constexpr int kOrder = kDestination == pixels::kBgra   ? _MM_SHUFFLE(0, 1, 2, 3)
                         : kDestination == pixels::kAbgr ? _MM_SHUFFLE(1, 2, 3, 0)
                         : kDestination == pixels::kArgb ? _MM_SHUFFLE(3, 2, 1, 0)
                                                         : _MM_SHUFFLE(0, 3, 2, 1);
  return _mm_shufflehi_epi16(_mm_shufflelo_epi16(samples, kOrder), kOrder);
}

// Four pixels of 4 bytes without the last byte of each: 12 bytes, and up to 2 behind them.
void StoreThreeOfFour(u8* to, __m128i pixels) {
  const __m128i first = _mm_and_si128(pixels, _mm_set1_epi64x(0xFFFFFF));
  const __m128i second = _mm_slli_epi64(_mm_srli_epi64(pixels, 32), 24);
  const __m128i pairs = _mm_or_si128(first, second);
  // Each half of pairs has six good bytes, then the second pixel's fourth byte and a zero. The
  // second store starts at byte 6 and covers the first one's two extra bytes, so the stores can't
  // change places.
  _mm_storel_epi64(reinterpret_cast<__m128i*>(to), pairs);
  _mm_storel_epi64(reinterpret_cast<__m128i*>(to + 6), _mm_srli_si128(pairs, 8));
}

// ConvertPlain, four pixels at a time.
template <FourCC kSource, FourCC kDestination, bool kDithered>
void ConvertInFours(const u8* source, u8* destination, int count, const i16* dither) {
  constexpr int kSourceBytes = BytesPerPixel(kSource);
  constexpr int kDestinationBytes = pixels::BytesPerPixel(kDestination);
  // A group of 3-byte pixels writes 14 bytes for its 12, so a fifth pixel must follow to take the
  // extra two, which are overwritten later. With 8 pixels left, the first four go here and the
  // last four to ConvertPlain.
  constexpr int kPixelsStored = kDestinationBytes == 3 ? 5 : 4;  // in part
  int x = 0;
  for (; x + kPixelsStored <= count; x += 4) {
    auto [firstTwo, lastTwo] = LoadFour<kSource>(source + x * kSourceBytes);
    if constexpr (kDithered) {
      __m128i values = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(dither + x));
      // Repeats each value for the four samples of its pixel: d0 d1 d2 d3 becomes d0 four times
      // and d1 four times, then the same with d2 and d3.
      values = _mm_unpacklo_epi16(values, values);
      firstTwo = DitheredHighBytes(firstTwo, _mm_unpacklo_epi32(values, values));
      lastTwo = DitheredHighBytes(lastTwo, _mm_unpackhi_epi32(values, values));
    } else {
      // The samples are still big-endian, so the high byte already lies in the low byte of its
      // place and needs no shift.
      firstTwo = HighBytes(firstTwo);
      lastTwo = HighBytes(lastTwo);
    }
    if constexpr (kSource == kRgb16) {
      // Sets alpha to 255 over the colour or zero that LoadFour left there. It has to come after
      // dithering, which could lower it.
      const __m128i opaque = _mm_set1_epi64x(0xFF);
      firstTwo = _mm_or_si128(firstTwo, opaque);
      lastTwo = _mm_or_si128(lastTwo, opaque);
    }
    const __m128i four =
        _mm_packus_epi16(Arrange<kDestination>(firstTwo), Arrange<kDestination>(lastTwo));
    if constexpr (kDestinationBytes == 3)
      StoreThreeOfFour(destination + x * 3, four);
    else
      StoreVector(destination + x * 4, four);
  }
  // Moves the dither pointer along with the pixels, so the remaining ones get the values of their
  // own columns.
  ConvertPlain<kSource, kDestination, kDithered>(
      source + x * kSourceBytes, destination + x * kDestinationBytes, count - x, dither + x);
}

template <bool kDithered>
void ConvertGray(const u8* source, u8* destination, int count, const i16* dither) {
  // The gray formats of 8 bits run from white at 0 to black at 255, so 0x1234 is reduced to 0x12
  // and stored as 0xED.
  for (int x = 0; x < count; ++x)
    destination[x] = 255 - Reduce<kDithered>(LoadBig<u16>(source + 2 * x), dither[x]);
}

template <FourCC kFormat>
void CopyPixels(const u8* source, u8* destination, int count, const i16*) {
  std::memcpy(destination, source, static_cast<std::size_t>(count * BytesPerPixel(kFormat)));
}

template <FourCC kSource, bool kDithered>
DeepRowConverter PickForColour(FourCC destination) {
  switch (destination) {
    case kSource:
      return CopyPixels<kSource>;
    case pixels::kArgb:
      return ConvertInFours<kSource, pixels::kArgb, kDithered>;
    case pixels::kBgra:
      return ConvertInFours<kSource, pixels::kBgra, kDithered>;
    case pixels::kAbgr:
      return ConvertInFours<kSource, pixels::kAbgr, kDithered>;
    case pixels::kRgba:
      return ConvertInFours<kSource, pixels::kRgba, kDithered>;
    case pixels::kBgr:  // which gets red first from this codec, whatever its name says
      return ConvertInFours<kSource, pixels::kRgb, kDithered>;
    default:
      return nullptr;
  }
}

template <bool kDithered>
DeepRowConverter Pick(FourCC source, FourCC destination) {
  switch (source) {
    case kGray16:
      if (destination == kGray16) return CopyPixels<kGray16>;
      // An indexed destination gets the same inverted gray as its index, which suits a gray table
      // only; Preflight offers depth 8 just for the standard one.
      if (destination == pixels::kGray || destination == pixels::kIndexed)
        return ConvertGray<kDithered>;
      return nullptr;
    case kGrayAlpha16:
      return PickForColour<kGrayAlpha16, kDithered>(destination);
    case kRgb16:
      return PickForColour<kRgb16, kDithered>(destination);
    case kArgb16:
      return PickForColour<kArgb16, kDithered>(destination);
    default:
      return nullptr;
  }
}

}  // namespace

DeepRowConverter PickDeepRowConverter(FourCC source, FourCC destination, bool dithered) {
  return dithered ? Pick<true>(source, destination) : Pick<false>(source, destination);
}

}  // namespace raw
