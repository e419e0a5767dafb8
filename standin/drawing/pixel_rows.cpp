#include "standin/drawing/pixel_rows.h"

#include <algorithm>
#include <cstdlib>

#include "support/byte_order.h"

namespace {

struct Ycbcr {
  int y, cb, cr;
};

u8 ToByte(int value) { return static_cast<u8>(std::clamp(value, 0, 255)); }

// ITU-R BT.601 with luma from 16 to 235, in 16.16.
Ycbcr FromRgb(Argb c) {
  const auto round = [](int value) { return (value + 0x8000) >> 16; };
  return {16 + round(16829 * c.red + 33039 * c.green + 6416 * c.blue),
          128 + round(-9714 * c.red - 19071 * c.green + 28784 * c.blue),
          128 + round(28784 * c.red - 24103 * c.green - 4681 * c.blue)};
}

Argb ToRgb(Ycbcr c, u8 alpha = 255) {
  const int y = 76309 * (c.y - 16) + 0x8000, cb = c.cb - 128, cr = c.cr - 128;
  return {alpha, ToByte((y + 104597 * cr) >> 16), ToByte((y - 25675 * cb - 53279 * cr) >> 16),
          ToByte((y + 132201 * cb) >> 16)};
}

// 'yuvu' uses all 256 levels of a byte, the other formats 219 for luma and 224 for chroma.
int Stretch(int value, int from, int to) { return (2 * value * to + from) / (2 * from); }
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
  int y0, cb, y1, cr, chromaFlip;
};
constexpr PairLayout LayoutOf(FourCC format) {
  if (format == '2vuy') return {1, 0, 3, 2, 0};
  return {0, 1, 2, 3, format == 'yuvu' ? 0x80 : 0};
}

void ReadPairs(FourCC format, const u8* row, std::span<Argb> pixels) {
  const PairLayout at = LayoutOf(format);
  for (std::size_t x = 0; x < pixels.size(); ++x) {
    const u8* pair = row + x / 2 * 4;
    const Ycbcr stored{pair[x % 2 ? at.y1 : at.y0], pair[at.cb] ^ at.chromaFlip,
                       pair[at.cr] ^ at.chromaFlip};
    pixels[x] = ToRgb(format == 'yuvu' ? FromAllLevels(stored) : stored);
  }
}

void WritePairs(FourCC format, std::span<const Argb> pixels, u8* row) {
  const PairLayout at = LayoutOf(format);
  for (std::size_t x = 0; x < pixels.size(); x += 2) {
    const auto convert = [&](Argb pixel) {
      return format == 'yuvu' ? ToAllLevels(FromRgb(pixel)) : FromRgb(pixel);
    };
    const Ycbcr a = convert(pixels[x]);
    const Ycbcr b = x + 1 < pixels.size() ? convert(pixels[x + 1]) : a;
    u8* pair = row + x * 2;
    pair[at.y0] = ToByte(a.y);
    pair[at.y1] = ToByte(b.y);
    pair[at.cb] = ToByte((a.cb + b.cb + 1) / 2) ^ static_cast<u8>(at.chromaFlip);
    pair[at.cr] = ToByte((a.cr + b.cr + 1) / 2) ^ static_cast<u8>(at.chromaFlip);
  }
}

u8 FiveToEight(int value) { return static_cast<u8>(value << 3 | value >> 2); }

Argb From555(u16 word) {
  return {255, FiveToEight(word >> 10 & 31), FiveToEight(word >> 5 & 31), FiveToEight(word & 31)};
}
u16 To555(Argb c) { return static_cast<u16>(c.red >> 3 << 10 | c.green >> 3 << 5 | c.blue >> 3); }

u8 GrayOf(Argb c) { return static_cast<u8>((77 * c.red + 150 * c.green + 29 * c.blue + 128) >> 8); }

Argb ReadPixel(FourCC format, const u8* p) {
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
      const u8 gray = static_cast<u8>(255 - p[0]);
      return {255, gray, gray, gray};
    }
    case 'v408':
      return ToRgb({p[1], p[0], p[2]}, p[3]);
    case 'r408':
      return ToRgb({p[1] + 16, p[2], p[3]}, p[0]);
    default:
      return {};
  }
}

void WritePixel(FourCC format, Argb c, u8* p) {
  const auto store = [p](auto... bytes) {
    int i = 0;
    ((p[i++] = static_cast<u8>(bytes)), ...);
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
  }
}

u8 NearestIndex(Argb c, const Palette& palette, std::size_t count) {
  const auto distance = [c](const Argb& entry) {
    const int red = entry.red - c.red, green = entry.green - c.green, blue = entry.blue - c.blue;
    return red * red + green * green + blue * blue;
  };
  return static_cast<u8>(
      std::ranges::min_element(palette.begin(), palette.begin() + count, {}, distance) -
      palette.begin());
}

bool SharesChroma(FourCC format) {
  return format == 'yuvs' || format == 'yuvu' || format == '2vuy';
}

}  // namespace

int BitsPerPixel(FourCC format) {
  switch (format) {
    case 1:
    case 2:
    case 4:
    case 8:
    case 16:
    case 24:
    case 32:
      return static_cast<int>(format);
    case 40:
      return 8;
    case 'L555':
    case 'L565':
    case 'yuvs':
    case 'yuvu':
    case '2vuy':
      return 16;
    case '24BG':
      return 24;
    case 'BGRA':
    case 'ABGR':
    case 'RGBA':
    case 'v408':
    case 'r408':
      return 32;
    default:
      return 0;
  }
}

u32 RowLength(FourCC format, i32 width) {
  if (SharesChroma(format)) width += width & 1;
  return static_cast<u32>((i64{width} * BitsPerPixel(format) + 7) / 8);
}

void ReadPixelRow(FourCC format, const u8* row, std::span<Argb> pixels, const Palette& palette) {
  if (SharesChroma(format)) return ReadPairs(format, row, pixels);
  const int bits = BitsPerPixel(format);
  for (std::size_t x = 0; x < pixels.size(); ++x) {
    const std::size_t bit = x * bits;
    pixels[x] = format <= 8 ? palette[row[bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1)]
                            : ReadPixel(format, row + bit / 8);
  }
}

void WritePixelRow(FourCC format, std::span<const Argb> pixels, u8* row, const Palette& palette) {
  if (SharesChroma(format)) return WritePairs(format, pixels, row);
  const int bits = BitsPerPixel(format);
  Argb last{};
  u8 lastIndex = 0;
  for (std::size_t x = 0; x < pixels.size(); ++x) {
    const std::size_t bit = x * bits;
    if (format > 8) {
      WritePixel(format, pixels[x], row + bit / 8);
      continue;
    }
    const Argb& pixel = pixels[x];
    if (x == 0 || pixel.red != last.red || pixel.green != last.green || pixel.blue != last.blue)
      lastIndex = NearestIndex(pixel, palette, std::size_t{1} << bits);
    last = pixel;
    const int shift = static_cast<int>(8 - bits - bit % 8);
    const int mask = ((1 << bits) - 1) << shift;
    row[bit / 8] = static_cast<u8>((row[bit / 8] & ~mask) | lastIndex << shift);
  }
}
