/*
 * Turns the six decoded blocks of a macroblock into packed pixels. PixelWriterFor picks one
 * instance of WriteMacroblock by format, sampling and size, so the loops don't have to decide
 * these again. The instance goes through pairs of luma blocks line by line, finds the chroma row
 * that belongs to the line and interleaves Cb with Cr. Write8Pixels and Write4Pixels then put the
 * bytes in order.
 */
#include "codecs/dv/pixel_writer.h"

#include <emmintrin.h>

namespace dv {
namespace {

// Chroma travels as pairs of 16-bit values Cb, Cr; luma as 16-bit values.

__m128i Load(const i16* from) { return _mm_load_si128(reinterpret_cast<const __m128i*>(from)); }

// Pixel rows may start at any address, unlike the blocks, which Load needs aligned to 16 bytes.
void Store(u8* to, __m128i bytes) { _mm_storeu_si128(reinterpret_cast<__m128i*>(to), bytes); }

template <PixelFormat format>
void Write4Pixels(u8* to, __m128i luma32, __m128i chroma) {
  // Each 32-bit lane becomes a pixel, lowest byte first. Chroma arrives with Cb in byte 0 and Cr
  // in byte 2, where kV408 wants them, so luma only has to move to byte 1.
  const __m128i y = _mm_slli_epi32(luma32, 8);
  if constexpr (format == PixelFormat::kV408) {
    const __m128i alpha = _mm_set1_epi32(235 << 24);
    Store(to, _mm_or_si128(_mm_or_si128(chroma, y), alpha));
  } else {
    // Moving Cb up to byte 2 pushes Cr out at the top. Cr goes down first, which drops Cb, and
    // then up to byte 3.
    const __m128i cb = _mm_slli_epi32(chroma, 16);
    const __m128i cr = _mm_slli_epi32(_mm_srli_epi32(chroma, 16), 24);
    const __m128i alpha = _mm_set1_epi32(255);
    Store(to, _mm_or_si128(_mm_or_si128(alpha, y), _mm_or_si128(cb, cr)));
  }
}

// Writes 8 pixels, each with a chroma pair of its own.
template <PixelFormat format>
void Write8Pixels(u8* to, __m128i luma, __m128i chroma0, __m128i chroma1) {
  Write4Pixels<format>(to, _mm_unpacklo_epi16(luma, _mm_setzero_si128()), chroma0);
  Write4Pixels<format>(to + 16, _mm_unpackhi_epi16(luma, _mm_setzero_si128()), chroma1);
}

// Writes 8 pixels, of which two share a chroma pair.
template <PixelFormat format>
void Write8Pixels(u8* to, __m128i luma, __m128i chroma) {
  if constexpr (format == PixelFormat::k2vuy)
    Store(to, _mm_or_si128(chroma, _mm_slli_epi16(luma, 8)));
  else if constexpr (format == PixelFormat::kYuvs)
    Store(to, _mm_or_si128(luma, _mm_slli_epi16(chroma, 8)));
  else
    Write8Pixels<format>(to, luma, _mm_unpacklo_epi32(chroma, chroma),
                         _mm_unpackhi_epi32(chroma, chroma));
}

// The chroma row of a line of luma blocks 0 and 1 (half 0) or 2 and 3 (half 1). In a full 4:2:0
// picture each chroma row belongs to one field, and so do the two lines that share it.
template <Sampling sampling, PictureSize size>
int ChromaRow(int half, int line) {
  if (sampling == Sampling::k411) return line;
  if (size == PictureSize::kFull) return 4 * half + 2 * (line / 4) + line % 2;
  return 2 * half + line / 2;
}

// Blocks 0 and 1 go to first, blocks 2 and 3 to second, so the caller decides how the halves lie
// to each other. The smaller sizes read only the upper four rows of a block, the ones that the
// inverse DCT fills for them.
template <PixelFormat format, Sampling sampling, PictureSize size>
void WriteMacroblock(const DecodedMacroblock& macroblock, u8* first, u8* second,
                     std::size_t rowBytes) {
  constexpr int lines = size == PictureSize::kFull ? 8 : 4;
  for (int half = 0; half < 2; ++half) {
    u8* to = half == 0 ? first : second;
    for (int line = 0; line < lines; ++line, to += rowBytes) {
      const __m128i left = Load(macroblock[2 * half].values + 8 * line);
      const __m128i right = Load(macroblock[2 * half + 1].values + 8 * line);

      const int chromaRow = 8 * ChromaRow<sampling, size>(half, line);
      // The inverse DCT can give samples below 0 or above 255. Bytes are joined by OR, so chroma
      // bits beyond the eighth would spoil the neighbouring byte.
      const auto clampedRow = [&](const DecodedBlock& block) {
        const __m128i row = Load(block.values + chromaRow);
        return _mm_min_epi16(_mm_max_epi16(row, _mm_setzero_si128()), _mm_set1_epi16(255));
      };
      const __m128i cr = clampedRow(macroblock[4]), cb = clampedRow(macroblock[5]);
      const __m128i chroma0 = _mm_unpacklo_epi16(cb, cr), chroma1 = _mm_unpackhi_epi16(cb, cr);

      if constexpr (size == PictureSize::kHalf) {
        const __m128i luma = _mm_unpacklo_epi64(left, right);
        // A 4:1:1 chroma pair serves two pixels at half width, so each half takes four of the
        // eight columns; the chroma blocks must come with all eight.
        if constexpr (sampling == Sampling::k411)
          Write8Pixels<format>(to, luma, half == 0 ? chroma0 : chroma1);
        else if constexpr (KeepsChromaWidth(format, sampling))
          Write8Pixels<format>(to, luma, chroma0, chroma1);
        else
          Write8Pixels<format>(to, luma, chroma0);
      } else {
        constexpr int bytes = 8 * BytesPerPixel(format);
        if constexpr (sampling == Sampling::k411) {
          // Here a pair serves four pixels: it is doubled now and shared by two pixels in
          // Write8Pixels. In half 1, left gets columns 4, 4, 5, 5 and right 6, 6, 7, 7.
          const __m128i chroma = half == 0 ? chroma0 : chroma1;
          Write8Pixels<format>(to, left, _mm_unpacklo_epi32(chroma, chroma));
          Write8Pixels<format>(to + bytes, right, _mm_unpackhi_epi32(chroma, chroma));
        } else {
          Write8Pixels<format>(to, left, chroma0);
          Write8Pixels<format>(to + bytes, right, chroma1);
        }
      }
    }
  }
}

template <PixelFormat format, Sampling sampling>
PixelWriter ForSize(PictureSize size) {
  switch (size) {
    case PictureSize::kFull:
      return WriteMacroblock<format, sampling, PictureSize::kFull>;
    case PictureSize::kField:
      return WriteMacroblock<format, sampling, PictureSize::kField>;
    case PictureSize::kHalf:
      return WriteMacroblock<format, sampling, PictureSize::kHalf>;
  }
  // Reached only by a value outside the enumeration.
  return nullptr;
}

template <PixelFormat format>
PixelWriter ForSampling(Sampling sampling, PictureSize size) {
  return sampling == Sampling::k411 ? ForSize<format, Sampling::k411>(size)
                                    : ForSize<format, Sampling::k420>(size);
}

}  // namespace

PixelWriter PixelWriterFor(PixelFormat format, Sampling sampling, PictureSize size) {
  switch (format) {
    case PixelFormat::k2vuy:
      return ForSampling<PixelFormat::k2vuy>(sampling, size);
    case PixelFormat::kYuvs:
      return ForSampling<PixelFormat::kYuvs>(sampling, size);
    case PixelFormat::kV408:
      return ForSampling<PixelFormat::kV408>(sampling, size);
    case PixelFormat::kR408:
      return ForSampling<PixelFormat::kR408>(sampling, size);
  }
  return nullptr;
}

}  // namespace dv
