/*
 * Turns rows of any supported format into Argb pixels and back. ReadPixelRow and WritePixelRow are
 * the ways in. Direct formats pass through DirectFormats, which makes the format a constant for
 * ReadRow or WriteRow; these hand formats with shared chroma on to the pair functions and treat
 * the others pixel by pixel. Indexed formats are unpacked through a palette, or packed with the
 * help of a PaletteSearch. Everything in between has 8 bits a sample.
 */
#include "standin/drawing/pixel_rows.h"

#include <emmintrin.h>

#include <algorithm>
#include <type_traits>

#include "standin/drawing/palette_search.h"
#include "support/avx2.h"
#include "support/byte_order.h"

namespace {

// Held as int because values may leave the range of a byte on the way; ToByte brings them back at
// the end.
struct Ycbcr {
  int y, cb, cr;
};

u8 ToByte(int value) { return static_cast<u8>(std::clamp(value, 0, 255)); }

// ITU-R BT.601 with luma from 16 to 235, in 16.16.
Ycbcr FromRgb(Argb c) {
  // Adding half before the shift rounds to the nearest. White gives 56284 * 255, which rounds to
  // 219 and so to luma 235; greys come out with both chromas at 128.
  const auto round = [](int value) { return (value + 0x8000) >> 16; };
  return {16 + round(16829 * c.red + 33039 * c.green + 6416 * c.blue),
          128 + round(-9714 * c.red - 19071 * c.green + 28784 * c.blue),
          128 + round(28784 * c.red - 24103 * c.green - 4681 * c.blue)};
}

[[gnu::always_inline]] inline Argb ToRgb(Ycbcr c, u8 alpha = 255) {
  // The half added here rounds all three samples, as each of them starts from y. Luma 16 gives 0
  // and 235 gives 255.
  const int y = 76309 * (c.y - 16) + 0x8000, cb = c.cb - 128, cr = c.cr - 128;
  return {alpha, ToByte((y + 104597 * cr) >> 16), ToByte((y - 25675 * cb - 53279 * cr) >> 16),
          ToByte((y + 132201 * cb) >> 16)};
}

// 'yuvu' uses all 256 levels of a byte, the other formats 219 for luma and 224 for chroma.
int Stretch(int value, int from, int to) { return (2 * value * to + from) / (2 * from); }
// Chroma is raised by 224 before stretching and lowered by 255 after, so that the division, which
// cuts towards zero, works on positive numbers and rounds both sides of 128 alike. 128 stays 128,
// while 240 becomes 256, which ToByte later limits to 255.
Ycbcr ToAllLevels(Ycbcr c) {
  return {Stretch(c.y - 16, 219, 255), 128 + Stretch(c.cb - 128 + 224, 224, 255) - 255,
          128 + Stretch(c.cr - 128 + 224, 224, 255) - 255};
}
Ycbcr FromAllLevels(Ycbcr c) {
  return {16 + Stretch(c.y, 255, 219), 128 + Stretch(c.cb - 128 + 255, 255, 224) - 224,
          128 + Stretch(c.cr - 128 + 255, 255, 224) - 224};
}

// Byte positions of Y0, Cb, Y1 and Cr in four bytes, and what the chroma bytes have added.
struct PairLayout {
  // Flipping the top bit turns signed chroma, neutral at 0, into chroma around 128, and back
  // again.
  int y0, cb, y1, cr, chromaFlip;
};
constexpr PairLayout LayoutOf(FourCC format) {
  if (format == '2vuy') return {1, 0, 3, 2, 0};
  return {0, 1, 2, 3, format == 'yuvu' ? 0x80 : 0};
}

template <FourCC format>
void ReadPairs(const u8* row, std::span<Argb> pixels) {
  static constexpr PairLayout at = LayoutOf(format);
  const auto read = [](const u8* pair, int luma) {
    const Ycbcr stored{pair[luma], pair[at.cb] ^ at.chromaFlip, pair[at.cr] ^ at.chromaFlip};
    return ToRgb(format == 'yuvu' ? FromAllLevels(stored) : stored);
  };
  const std::size_t whole = pixels.size() / 2;
  RunVectorized(
      [read](const u8* __restrict pairs, Argb* __restrict to, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) {
          to[2 * i] = read(pairs + 4 * i, at.y0);
          to[2 * i + 1] = read(pairs + 4 * i, at.y1);
        }
      },
      row, pixels.data(), whole);
  // An odd last pixel still has all four bytes of its pair, as RowLength rounds the width up; only
  // Y0 and the chroma are used.
  if (pixels.size() % 2) pixels.back() = read(row + 4 * whole, at.y0);
}

template <FourCC format>
void WritePairs(std::span<const Argb> pixels, u8* row) {
  constexpr PairLayout at = LayoutOf(format);
  for (std::size_t x = 0; x < pixels.size(); x += 2) {
    const auto convert = [&](Argb pixel) {
      return format == 'yuvu' ? ToAllLevels(FromRgb(pixel)) : FromRgb(pixel);
    };
    const Ycbcr a = convert(pixels[x]);
    // An odd last pixel stands in for its missing partner, so the mean chroma is its own and the
    // whole pair gets written.
    const Ycbcr b = x + 1 < pixels.size() ? convert(pixels[x + 1]) : a;
    u8* pair = row + x * 2;
    pair[at.y0] = ToByte(a.y);
    pair[at.y1] = ToByte(b.y);
    pair[at.cb] = ToByte((a.cb + b.cb + 1) / 2) ^ static_cast<u8>(at.chromaFlip);
    pair[at.cr] = ToByte((a.cr + b.cr + 1) / 2) ^ static_cast<u8>(at.chromaFlip);
  }
}

// Repeats the top bits below, so that the range is filled: 31 becomes 248 | 7 = 255, and 16
// becomes 132.
u8 FiveToEight(int value) { return static_cast<u8>(value << 3 | value >> 2); }

Argb From555(u16 word) {
  return {255, FiveToEight(word >> 10 & 31), FiveToEight(word >> 5 & 31), FiveToEight(word & 31)};
}
// Drops the low three bits, which undoes FiveToEight exactly: 132 >> 3 is 16 again. The top bit of
// the word stays 0.
u16 To555(Argb c) { return static_cast<u16>(c.red >> 3 << 10 | c.green >> 3 << 5 | c.blue >> 3); }

// The weights add up to 256, so a grey keeps its value and white stays 255.
u8 GrayOf(Argb c) { return static_cast<u8>((77 * c.red + 150 * c.green + 29 * c.blue + 128) >> 8); }

template <FourCC format>
Argb ReadPixel(const u8* p) {
  switch (format) {
    case 16:
      return From555(LoadBig<u16>(p));
    case 'L555':
      return From555(LoadLittle<u16>(p));
    case 'L565': {
      const u16 word = LoadLittle<u16>(p);
      const int green = word >> 5 & 63;
      return {255, FiveToEight(word >> 11), static_cast<u8>(green << 2 | green >> 4),
              FiveToEight(word & 31)};
    }
    case 24:
      return {255, p[0], p[1], p[2]};
    case '24BG':
      return {255, p[2], p[1], p[0]};
    case 32:
      return {p[0], p[1], p[2], p[3]};
    case 'BGRA':
      return {p[3], p[2], p[1], p[0]};
    case 'ABGR':
      return {p[0], p[3], p[2], p[1]};
    case 'RGBA':
      return {p[3], p[0], p[1], p[2]};
    case 40: {
      // Stored the other way round: 0 is white and 255 black.
      const u8 gray = static_cast<u8>(255 - p[0]);
      return {255, gray, gray, gray};
    }
    case 'v408':
      return ToRgb({p[1], p[0], p[2]}, p[3]);
    case 'r408':
      // Luma begins at 0 in this format, while ToRgb expects it from 16; WritePixel takes the 16
      // off again.
      return ToRgb({p[1] + 16, p[2], p[3]}, p[0]);
    case 'b16g':
      // Of each big-endian 16-bit sample, here and in the next three formats, only the high byte
      // is read.
      return {255, p[0], p[0], p[0]};
    case 'b32a':
      return {p[0], p[2], p[2], p[2]};
    case 'b48r':
      return {255, p[0], p[2], p[4]};
    case 'b64a':
      return {p[0], p[2], p[4], p[6]};
    default:
      return {};
  }
}

template <FourCC format>
void WritePixel(Argb c, u8* p) {
  const auto store = [p](auto... bytes) {
    int i = 0;
    ((p[i++] = static_cast<u8>(bytes)), ...);
  };
  const auto storeWide = [p](auto... bytes) {
    // Multiplying by 0x101 puts the byte in both halves: 0x30 becomes 0x3030 and 0xFF becomes
    // 0xFFFF, so full stays full.
    int i = 0;
    ((StoreBig(p + 2 * i++, static_cast<u16>(bytes * 0x101))), ...);
  };
  switch (format) {
    case 16:
      return StoreBig(p, To555(c));
    case 'L555':
      return StoreLittle(p, To555(c));
    case 'L565':
      return StoreLittle(p, static_cast<u16>(c.red >> 3 << 11 | c.green >> 2 << 5 | c.blue >> 3));
    case 24:
      return store(c.red, c.green, c.blue);
    case '24BG':
      return store(c.blue, c.green, c.red);
    case 32:
      return store(c.alpha, c.red, c.green, c.blue);
    case 'BGRA':
      return store(c.blue, c.green, c.red, c.alpha);
    case 'ABGR':
      return store(c.alpha, c.blue, c.green, c.red);
    case 'RGBA':
      return store(c.red, c.green, c.blue, c.alpha);
    case 40:
      return store(255 - GrayOf(c));
    case 'v408': {
      const Ycbcr ycbcr = FromRgb(c);
      return store(ToByte(ycbcr.cb), ToByte(ycbcr.y), ToByte(ycbcr.cr), c.alpha);
    }
    case 'r408': {
      const Ycbcr ycbcr = FromRgb(c);
      return store(c.alpha, ToByte(ycbcr.y - 16), ToByte(ycbcr.cb), ToByte(ycbcr.cr));
    }
    case 'b16g':
      return storeWide(GrayOf(c));
    case 'b32a':
      return storeWide(c.alpha, GrayOf(c));
    case 'b48r':
      return storeWide(c.red, c.green, c.blue);
    case 'b64a':
      return storeWide(c.alpha, c.red, c.green, c.blue);
  }
}

// Most uncompressed movies have 24 bits. Answers how many pixels it has read: not the last ones,
// behind which a vector's bytes would end.
std::size_t ReadRgbInFours(const u8* row, std::span<Argb> pixels) {
  std::size_t x = 0;
  // Each step uses 12 bytes but loads 16. Six pixels left are 18 bytes, five only 15, hence the 6.
  // With 10 pixels it reads 8, with 9 only 4.
  for (; x + 6 <= pixels.size(); x += 4) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + 3 * x));
    // Moves each pixel's three bytes to the start of a 32-bit lane. The shift below then pushes
    // out the fourth byte, which belongs to the next pixel, and frees the first for an alpha of
    // 255.
    const __m128i words =
        _mm_unpacklo_epi64(_mm_unpacklo_epi32(bytes, _mm_srli_si128(bytes, 3)),
                           _mm_unpacklo_epi32(_mm_srli_si128(bytes, 6), _mm_srli_si128(bytes, 9)));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(&pixels[x]),
                     _mm_or_si128(_mm_slli_epi32(words, 8), _mm_set1_epi32(0xFF)));
  }
  return x;
}

template <FourCC format>
void ReadRow(const u8* row, std::span<Argb> pixels) {
  if constexpr (SharesChroma(format)) return ReadPairs<format>(row, pixels);
  // Goes on where the vector loop has stopped; other formats start at 0.
  for (std::size_t x = format == 24 ? ReadRgbInFours(row, pixels) : 0; x < pixels.size(); ++x)
    pixels[x] = ReadPixel<format>(row + x * (BitsPerPixel(format) / 8));
}

template <FourCC format>
void WriteRow(std::span<const Argb> pixels, u8* row) {
  if constexpr (SharesChroma(format)) return WritePairs<format>(pixels, row);
  for (std::size_t x = 0; x < pixels.size(); ++x)
    WritePixel<format>(pixels[x], row + x * (BitsPerPixel(format) / 8));
}

// Calls the action with the format as a constant, so that each has a loop of its own.
template <FourCC... Formats>
struct FormatList {
  // A format that isn't in the list matches nothing, so the action isn't called and the target
  // stays as it was.
  static void Choose(FourCC format, const auto& action) {
    ((format == Formats ? action(std::integral_constant<FourCC, Formats>()) : void()), ...);
  }
};
using DirectFormats =
    FormatList<16, 24, 32, 40, 'L555', 'L565', '24BG', 'BGRA', 'ABGR', 'RGBA', 'yuvs', 'yuvu',
               '2vuy', 'v408', 'r408', 'b16g', 'b32a', 'b48r', 'b64a'>;

// How far the index of a pixel is shifted in its byte.
int ShiftOf(std::size_t x, int bits) { return static_cast<int>(8 - bits - x * bits % 8); }

}  // namespace

u32 RowLength(FourCC format, i32 width) {
  // Pixels that share chroma are stored in pairs, so 5 take the room of 6. The sum below rounds up
  // to bytes: 9 pixels of 1 bit take 2.
  if (SharesChroma(format)) width += width & 1;
  return static_cast<u32>((i64{width} * BitsPerPixel(format) + 7) / 8);
}

void ReadPixelRow(FourCC format, const u8* row, std::span<Argb> pixels, const Palette& palette) {
  if (!IsIndexed(format))
    return DirectFormats::Choose(format, [&](auto known) { ReadRow<known()>(row, pixels); });
  const int bits = BitsPerPixel(format);
  // The palette is asked for any index the bits can hold, up to 15 at 4 bits.
  for (std::size_t x = 0; x < pixels.size(); ++x)
    pixels[x] = palette[row[x * bits / 8] >> ShiftOf(x, bits) & ((1 << bits) - 1)];
}

void WritePixelRow(FourCC format, std::span<const Argb> pixels, u8* row, PaletteSearch* palette) {
  // Direct formats don't touch the palette, so it may be null for them; indexed ones need it.
  if (!IsIndexed(format))
    return DirectFormats::Choose(format, [&](auto known) { WriteRow<known()>(pixels, row); });
  const int bits = BitsPerPixel(format);
  u8 index = 0;
  for (std::size_t x = 0; x < pixels.size(); ++x) {
    // A run of equal pixels is searched for once.
    if (x == 0 || pixels[x] != pixels[x - 1]) index = palette->NearestIndex(pixels[x]);
    const int shift = ShiftOf(x, bits), mask = ((1 << bits) - 1) << shift;
    u8& byte = row[x * bits / 8];
    // Replaces only the pixel's own bits, so neighbours in the byte, also those behind the end of
    // the row, keep theirs.
    byte = static_cast<u8>((byte & ~mask) | index << shift);
  }
}
