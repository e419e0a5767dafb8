/*
 * Reads macroblocks from four pixel formats and three picture sizes into blocks of samples centred
 * on zero. FetchSegment picks the fetcher for the format once, and this finds the macroblock's
 * window in the source, widening half-size pixels into a buffer first. Fetch411 or Fetch420 then
 * walks the window's lines, with a Format's Read delivering eight pixels at a time. Chroma stays
 * in unscaled sums until ChromaRow, so that it is rounded only once.
 */
#include "codecs/dv/encoder/pixel_reader.h"

#include <algorithm>

#include "codecs/dv/vectors.h"

namespace dv {
namespace {

// Eight pixels of a line: their luma samples, and the sums of both chroma components over each two
// of them. A chroma sample is made of two such sums: (a + b + kChromaRounding) >> kChromaShift.
struct EightPixels {
  I16x8 luma;
  I32x4 cb, cr;
};

I32x4 LoadPixels(const u8* from) {
  // Rows may start at any address, so the load must not expect alignment.
  return (I32x4)_mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
}

struct Format2vuy {
  static constexpr int kPixelBytes = 2;
  // A pair has one chroma sample already, so two pairs are averaged and 128 taken off in one step:
  // for 228 twice, (456 - 255) >> 1 = 100.
  static constexpr int kChromaRounding = 1 - 2 * 128, kChromaShift = 1;

  static EightPixels Read(const u8* from, const ColourTables&) {
    const I32x4 pairs = LoadPixels(from);
    // Read as little-endian numbers, the luma is the upper byte of every 16 bits, while Cb and Cr
    // are bytes 0 and 2 of every 32.
    return {(I16x8)((U16x8)pairs >> 8) - 128, pairs & 0xFF, pairs >> 16 & 0xFF};
  }
};

// One byte of each of eight pixels of 4 bytes.
I16x8 ByteOfPixels(const u8* from, int number) {
  // The shift can drag the sign bit of the last byte along; the mask removes it.
  return Narrow(LoadPixels(from) >> 8 * number & 0xFF, LoadPixels(from + 16) >> 8 * number & 0xFF);
}

I32x4 SumPairs(I16x8 values) { return MultiplyAdd(values, I16x8{} + 1); }

struct FormatV408 {
  static constexpr int kPixelBytes = 4;
  // Each sum covers two pixels, so two sums make four samples: at 228 each, (912 + 2 - 512) >> 2 =
  // 100.
  static constexpr int kChromaRounding = 2 - 4 * 128, kChromaShift = 2;

  static EightPixels Read(const u8* from, const ColourTables&) {
    return {ByteOfPixels(from, 1) - 128, SumPairs(ByteOfPixels(from, 0)),
            SumPairs(ByteOfPixels(from, 2))};
  }
};

struct FormatR408 {
  static constexpr int kPixelBytes = 4;
  static constexpr int kChromaRounding = 2 - 4 * 128, kChromaShift = 2;

  static EightPixels Read(const u8* from, const ColourTables&) {
    // Black at 0 has to become 16 - 128 = -112. Luma above 239 is cut off, as 239 - 112 = 127 is
    // the most that the 8 bits allowed by the DCT can hold.
    return {Min(ByteOfPixels(from, 1), I16x8{} + 239) - 112, SumPairs(ByteOfPixels(from, 2)),
            SumPairs(ByteOfPixels(from, 3))};
  }
};

struct FormatArgb {
  static constexpr int kPixelBytes = 4;
  // The shares are scaled by 256 and four pixels are summed, hence 10 bits with half of that for
  // rounding. Their chroma is already centred on zero, so no 128 is taken off.
  static constexpr int kChromaRounding = 1 << 9, kChromaShift = 10;

  static EightPixels Read(const u8* from, const ColourTables& colours) {
    // Luma, Cb, Cr and nothing of each pixel, turned over to eight of a kind.
    __m128i pixels[8];
    for (int i = 0; i < 8; ++i, from += 4)
      pixels[i] =
          _mm_add_epi16(Share(colours.red[from[1]]),
                        _mm_add_epi16(Share(colours.green[from[2]]), Share(colours.blue[from[3]])));
    __m128i lumaCb[2], cr[2];
    for (int i = 0; i < 2; ++i) {
      // For pixels 0 to 3, the first step gives Y0 Y1 Cb0 Cb1 Cr0 Cr1 and the same for 2 and 3;
      // the second joins them to Y0 to Y3 with Cb0 to Cb3, and Cr0 to Cr3 with the unused fields.
      const __m128i first = _mm_unpacklo_epi16(pixels[4 * i], pixels[4 * i + 1]);
      const __m128i second = _mm_unpacklo_epi16(pixels[4 * i + 2], pixels[4 * i + 3]);
      lumaCb[i] = _mm_unpacklo_epi32(first, second);
      cr[i] = _mm_unpackhi_epi32(first, second);
    }
    // Unsigned, because luma times 256 passes the signed range from 128 on. The 112 taken off
    // below combines adding the black level of 16 with centring by 128.
    const U16x8 luma = (U16x8)_mm_unpacklo_epi64(lumaCb[0], lumaCb[1]);
    return {(I16x8)((luma + 128) >> 8) - 112,
            SumPairs((I16x8)_mm_unpackhi_epi64(lumaCb[0], lumaCb[1])),
            SumPairs((I16x8)_mm_unpacklo_epi64(cr[0], cr[1]))};
  }

  static __m128i Share(const ColourTables::Share& share) {
    return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(&share));
  }
};

// The pixels of a macroblock, of which each block covers 8 lines, or 4 of one field.
struct Window {
  const u8* pixels;
  std::size_t rowBytes;
  int blockLines;
};

template <class Format>
I16x8 ChromaRow(I32x4 left, I32x4 right) {
  const auto scale = [](I32x4 sums) {
    return (sums + Format::kChromaRounding) >> Format::kChromaShift;
  };
  return Narrow(scale(left), scale(right));
}

// The sums of neighbours.
I32x4 SumNeighbours(I32x4 a, I32x4 b) {
  // From a0 to a3 and b0 to b3 this makes a0 + a1, a2 + a3, b0 + b1, b2 + b3. Sums over two pixels
  // thus become sums over four, still in order from left to right.
  return __builtin_shufflevector(a, b, 0, 2, 4, 6) + __builtin_shufflevector(a, b, 1, 3, 5, 7);
}

// A chroma sample covers four pixels of a line. The luma blocks stand side by side, or two above
// two in a folded macroblock.
template <class Format>
void Fetch411(const Window& window, bool folded, const ColourTables& colours,
              MacroblockCoding& macroblock) {
  constexpr int kStep = 8 * Format::kPixelBytes;
  const u8* first = window.pixels;
  // The second pair of luma blocks starts 16 pixels to the right or, when folded, one block height
  // below. It always supplies columns 4 to 7 of the chroma blocks, so a folded macroblock has its
  // lower half there.
  const u8* second = first + (folded ? window.blockLines * window.rowBytes : 2 * kStep);
  auto& blocks = macroblock.blocks;
  for (int row = 0; row < window.blockLines; ++row) {
    const EightPixels pixels[] = {
        Format::Read(first, colours), Format::Read(first + kStep, colours),
        Format::Read(second, colours), Format::Read(second + kStep, colours)};
    for (int i = 0; i < kLumaBlocks; ++i) Store(&blocks[i].values[8 * row], pixels[i].luma);
    Store(&blocks[kCrBlock].values[8 * row],
          ChromaRow<Format>(SumNeighbours(pixels[0].cr, pixels[1].cr),
                            SumNeighbours(pixels[2].cr, pixels[3].cr)));
    Store(&blocks[kCbBlock].values[8 * row],
          ChromaRow<Format>(SumNeighbours(pixels[0].cb, pixels[1].cb),
                            SumNeighbours(pixels[2].cb, pixels[3].cb)));
    first += window.rowBytes;
    second += window.rowBytes;
  }
}

// A chroma sample covers two pixels each of two lines that follow each other in the same field.
template <class Format>
void Fetch420(const Window& window, const ColourTables& colours, MacroblockCoding& macroblock) {
  constexpr int kStep = 8 * Format::kPixelBytes;
  auto& blocks = macroblock.blocks;
  const auto read = [&](int line) {
    const u8* from = window.pixels + line * window.rowBytes;
    const std::array pixels = {Format::Read(from, colours), Format::Read(from + kStep, colours)};
    // Lines of the lower half go to blocks 2 and 3, counted from row 0 again.
    const int above = line / window.blockLines * 2, row = line % window.blockLines;
    for (int i = 0; i < 2; ++i) Store(&blocks[above + i].values[8 * row], pixels[i].luma);
    return pixels;
  };
  const bool bothFields = window.blockLines == 8;
  for (int row = 0; row < window.blockLines; ++row) {
    const int line = bothFields ? row / 2 * 4 + row % 2 : row * 2;
    const auto a = read(line), b = read(line + (bothFields ? 2 : 1));
    Store(&blocks[kCrBlock].values[8 * row],
          ChromaRow<Format>(a[0].cr + b[0].cr, a[1].cr + b[1].cr));
    Store(&blocks[kCbBlock].values[8 * row],
          ChromaRow<Format>(a[0].cb + b[0].cb, a[1].cb + b[1].cb));
  }
}

// Four bytes hold one pixel, or in '2vuy' two with common chroma. Writes every pixel twice.
template <class Format>
u8* WidenBytes(const u8* from, u8* to) {
  constexpr bool onePixel = Format::kPixelBytes == 4;
  // In '2vuy', Cb Y0 Cr Y1 becomes Cb Y0 Cr Y0 Cb Y1 Cr Y1; with 4-byte pixels, the four bytes are
  // simply repeated.
  const u8 twice[] = {
      from[0], from[1], from[2], from[onePixel ? 3 : 1], from[0], from[onePixel ? 1 : 3],
      from[2], from[3]};
  return std::ranges::copy(twice, to).out;
}

template <class Format>
void FetchMacroblock(const Source& source, Sampling sampling, const ColourTables& colours,
                     MacroblockPlace place, MacroblockCoding& macroblock) {
  // Places are given in full-size coordinates. A field has half the lines, and a half-size picture
  // half the pixels per line as well.
  const int down = source.size == PictureSize::kFull ? 1 : 2;
  const int across = source.size == PictureSize::kHalf ? 2 : 1;
  Window window{
      &source.pixels[place.y / down * source.rowBytes + place.x / across * Format::kPixelBytes],
      source.rowBytes, 8 / down};

  // Half-size blocks have 4 lines, so the window is 32 pixels by 4 lines or 16 by 8, at up to 4
  // bytes a pixel: 512 bytes in both cases.
  std::array<u8, 32 * 4 * 4> widened;
  if (source.size == PictureSize::kHalf) {
    const bool twoAboveTwo = sampling == Sampling::k420 || place.folded;
    const int lines = window.blockLines * (twoAboveTwo ? 2 : 1);
    const int rowBytes = (twoAboveTwo ? 16 : 32) * Format::kPixelBytes;
    u8* to = widened.data();
    for (int line = 0; line < lines; ++line)
      for (int i = 0; i < rowBytes / 2; i += 4)
        to = WidenBytes<Format>(window.pixels + line * window.rowBytes + i, to);
    // Only now may the window be redirected, since the loop above still reads the source through
    // it.
    window.pixels = widened.data();
    window.rowBytes = rowBytes;
  }

  if (sampling == Sampling::k420)
    Fetch420<Format>(window, colours, macroblock);
  else
    Fetch411<Format>(window, place.folded, colours, macroblock);
}

auto MacroblockFetcher(SourceFormat format) {
  switch (format) {
    case SourceFormat::kArgb:
      return FetchMacroblock<FormatArgb>;
    case SourceFormat::k2vuy:
      return FetchMacroblock<Format2vuy>;
    case SourceFormat::kV408:
      return FetchMacroblock<FormatV408>;
    case SourceFormat::kR408:
      break;
  }
  // Stands after the switch so that every path returns; all four fetchers share one type, which
  // auto requires.
  return FetchMacroblock<FormatR408>;
}

}  // namespace

bool IsComplete(const Source& source, System system) {
  const u64 linesBefore = HeightOf(source.size, system) - 1;
  // The last line needs its pixels but not the padding behind them, so a buffer that ends with the
  // last pixel is enough.
  const u64 needed =
      source.rowBytes * linesBefore + WidthOf(source.size) * BytesPerPixel(source.format);
  return source.pixels.size() >= needed;
}

void FetchSegment(const Source& source, Sampling sampling, const ColourTables& colours,
                  std::span<const MacroblockPlace, kSegmentBlocks> places, SegmentCoding& segment) {
  const auto read = MacroblockFetcher(source.format);
  for (int i = 0; i < kSegmentBlocks; ++i)
    read(source, sampling, colours, places[i], segment.macroblocks[i]);
}

}  // namespace dv
