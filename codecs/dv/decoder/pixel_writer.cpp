/*
 * Packs the samples of a macroblock into pixels, eight at a time. PixelWriterFor turns format,
 * sampling and size into template arguments step by step and returns one of 24 instances of
 * WriteMacroblock, so these choices cost nothing per line. For each line, Cb and Cr are
 * interleaved into pairs, the pairs are repeated as far as the sampling needs, and Write8Pixels
 * joins them with luma. The shifts rely on little-endian lanes, and luma must already fit a byte,
 * as LumaMap leaves it.
 */
#include "codecs/dv/decoder/pixel_writer.h"

#include <cstring>

#include "codecs/dv/vectors.h"

namespace dv {
namespace {

using U32x4 = u32 __attribute__((vector_size(16)));

// The vectors by turns, from their first or from their second halves on.
U16x8 MixFirst(U16x8 a, U16x8 b) { return __builtin_shufflevector(a, b, 0, 8, 1, 9, 2, 10, 3, 11); }
U16x8 MixLast(U16x8 a, U16x8 b) {
  return __builtin_shufflevector(a, b, 4, 12, 5, 13, 6, 14, 7, 15);
}

// Each pair of a half twice.
U16x8 RepeatFirst(U16x8 pairs) {
  return __builtin_shufflevector(pairs, pairs, 0, 1, 0, 1, 2, 3, 2, 3);
}
U16x8 RepeatLast(U16x8 pairs) {
  return __builtin_shufflevector(pairs, pairs, 4, 5, 4, 5, 6, 7, 6, 7);
}

template <class Vector>
void Write(u8* to, Vector pixels) {
  // A copy, because the address need not be aligned to a vector.
  std::memcpy(to, &pixels, sizeof pixels);
}

// Writes 8 pixels, each with a pair of its own.
template <PixelFormat format>
void Write8Pixels(u8* to, U16x8 luma, U16x8 chroma0, U16x8 chroma1) {
  // Each lane is one pixel, lowest byte first; cbCr holds Cb in bits 0 to 15 and Cr in bits 16 to
  // 31. For r408, cbCr << 16 pushes Cr out and moves Cb to byte 2, and the last term puts Cr into
  // byte 3.
  const auto write4 = [](u8* to, U32x4 y, U32x4 cbCr) {
    if constexpr (format == PixelFormat::kV408)
      Write(to, cbCr | y << 8 | 235u << 24);
    else
      Write(to, 255 | y << 8 | cbCr << 16 | cbCr >> 16 << 24);
  };
  write4(to, (U32x4)MixFirst(luma, U16x8{}), (U32x4)chroma0);
  write4(to + 16, (U32x4)MixLast(luma, U16x8{}), (U32x4)chroma1);
}

// Writes 8 pixels, of which two share a pair of Cb and Cr.
template <PixelFormat format>
void Write8Pixels(u8* to, U16x8 luma, U16x8 chroma) {
  if constexpr (format == PixelFormat::k2vuy)
    Write(to, chroma | luma << 8);
  else if constexpr (format == PixelFormat::kYuvs)
    Write(to, luma | chroma << 8);
  else
    Write8Pixels<format>(to, luma, RepeatFirst(chroma), RepeatLast(chroma));
}

// The chroma row of a line of luma blocks 0 and 1 (half 0) or 2 and 3 (half 1). In a full 4:2:0
// picture each chroma row belongs to one field, and so do the two lines that share it.
template <Sampling sampling, PictureSize size>
int ChromaRow(int half, int line) {
  if (sampling == Sampling::k411) return line;
  if (size == PictureSize::kFull) return 4 * half + 2 * (line / 4) + line % 2;
  return 2 * half + line / 2;
}

template <PixelFormat format, Sampling sampling, PictureSize size>
void WriteMacroblock(const DecodedMacroblock& macroblock, u8* first, u8* second,
                     std::size_t rowBytes) {
  constexpr int lines = size == PictureSize::kFull ? 8 : 4;
  constexpr int bytes = 8 * BytesPerPixel(format);
  const auto row = [&](int block, int number) {
    return Load(macroblock[block].values + 8 * number);
  };
  const auto chromaRow = [&](int block, int number) {
    // Chroma does not pass through a LumaMap, so the overshoot of the transform is cut here.
    return (U16x8)Min(Max(row(block, number), I16x8{}), I16x8{} + 255);
  };
  for (int half = 0; half < 2; ++half) {
    u8* to = half == 0 ? first : second;
    for (int line = 0; line < lines; ++line, to += rowBytes) {
      const U16x8 left = (U16x8)row(2 * half, line), right = (U16x8)row(2 * half + 1, line);
      const int number = ChromaRow<sampling, size>(half, line);
      const U16x8 cb = chromaRow(kCbBlock, number), cr = chromaRow(kCrBlock, number);
      const U16x8 chroma0 = MixFirst(cb, cr), chroma1 = MixLast(cb, cr);
      // The 8 pairs of a row span all four luma blocks, so each half takes four of them, whether
      // it lies beside the other or below.
      const U16x8 ofHalf = half == 0 ? chroma0 : chroma1;  // in 4:1:1
      if constexpr (size == PictureSize::kHalf) {
        // Only the first 4 samples of a luma row count at this size, so two blocks make 8 pixels.
        const U16x8 luma = __builtin_shufflevector(left, right, 0, 1, 2, 3, 8, 9, 10, 11);
        if constexpr (sampling == Sampling::k411)
          Write8Pixels<format>(to, luma, ofHalf);
        else if constexpr (KeepsChromaWidth(format, sampling))
          Write8Pixels<format>(to, luma, chroma0, chroma1);
        else
          Write8Pixels<format>(to, luma, chroma0);
      } else if constexpr (sampling == Sampling::k411) {
        // Repeated here and then shared by two pixels in Write8Pixels, a pair covers four pixels:
        // of the four pairs, 0 and 1 serve the left block, 2 and 3 the right.
        Write8Pixels<format>(to, left, RepeatFirst(ofHalf));
        Write8Pixels<format>(to + bytes, right, RepeatLast(ofHalf));
      } else {
        Write8Pixels<format>(to, left, chroma0);
        Write8Pixels<format>(to + bytes, right, chroma1);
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
