#pragma once

#include "support/byte_order.h"

// The pixel formats that codecs draw into. The host names a format by a four-character code, or by
// its depth where it has no code. Picture formats that only one codec knows are that codec's own.
namespace pixels {

enum Format : FourCC {
  kIndexed = 8,  // palette indices; colours get there through a ColourLookup
  kGray = 40,    // one byte, 0 white to 255 black

  k555 = 16,  // big-endian word: a zero bit, five bits each of red, green and blue
  kLittle555 = 'L555',
  kLittle565 = 'L565',

  kRgb = 24,  // bytes in memory order, as in the names that follow
  kBgr = '24BG',

  kArgb = 32,
  kBgra = 'BGRA',
  kAbgr = 'ABGR',
  kRgba = 'RGBA',
};

struct Colour {
  u8 alpha, red, green, blue;
};

// 0 for a format that is not in the list.
constexpr int BytesPerPixel(FourCC format) {
  switch (format) {
    case kIndexed:
    case kGray:
      return 1;
    case k555:
    case kLittle555:
    case kLittle565:
      return 2;
    case kRgb:
    case kBgr:
      return 3;
    case kArgb:
    case kBgra:
    case kAbgr:
    case kRgba:
      return 4;
    default:
      return 0;
  }
}

// The pixel of a colour, as a word whose lowest byte is the pixel's first byte in memory. Formats
// without alpha drop it; the one-byte formats have no colours and give 0. Where the compiler knows
// the format, only that format's packing is left.
constexpr u32 PackPixel(FourCC format, Colour c) {
  const auto bytes = [](u8 first, u8 second, u8 third, u8 fourth) {
    return u32{first} | u32{second} << 8 | u32{third} << 16 | u32{fourth} << 24;
  };
  const auto word555 = static_cast<u16>(c.red >> 3 << 10 | c.green >> 3 << 5 | c.blue >> 3);
  switch (format) {
    case k555:
      return SwapBytes(word555);
    case kLittle555:
      return word555;
    case kLittle565:
      return static_cast<u16>(c.red >> 3 << 11 | c.green >> 2 << 5 | c.blue >> 3);
    case kRgb:
      return bytes(c.red, c.green, c.blue, 0);
    case kBgr:
      return bytes(c.blue, c.green, c.red, 0);
    case kArgb:
      return bytes(c.alpha, c.red, c.green, c.blue);
    case kBgra:
      return bytes(c.blue, c.green, c.red, c.alpha);
    case kAbgr:
      return bytes(c.alpha, c.blue, c.green, c.red);
    case kRgba:
      return bytes(c.red, c.green, c.blue, c.alpha);
    default:
      return 0;
  }
}

// Writes the first kBytes bytes of a packed pixel, and nothing behind them.
template <int kBytes>
void StorePixel(u8* to, u32 pixel) {
  std::memcpy(to, &pixel, kBytes);
}

}  // namespace pixels
