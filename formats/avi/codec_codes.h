#pragma once

#include "support/byte_order.h"

// What AVI files call the codecs of the host.
namespace avi {

struct VideoCodes {
  FourCC codec;
  FourCC handler;
  u32 compression;            // the number that the file holds
  i16 width = 0, height = 0;  // where all frames have one size
};

// Letters that stand in a little-endian number in their reading order.
constexpr u32 AsNumber(FourCC code) { return SwapBytes(code); }

inline constexpr VideoCodes kVideoCodes[] = {
    {'raw ', 'DIB ', 0},
    {'WRAW', 'DIB ', 0},
    {'WRLE', 'RLE ', 1},
    {'rpza', 'rpza', AsNumber('azpr')},
    {'msvc', 'msvc', AsNumber('CRAM')},
    {'dmb1', 'dmb1', AsNumber('MJPG')},
    {'dvc ', 'dvsd', AsNumber('dvsd'), 720, 480},
    {'dvcp', 'dvsd', AsNumber('dvsd'), 720, 576},
    {'dvpp', 'dvsd', AsNumber('dvsd'), 720, 576},
    {'dv5n', 'dv50', AsNumber('dv50'), 720, 480},
    {'dv5p', 'dv50', AsNumber('dv50'), 720, 576},
};

constexpr VideoCodes CodesOf(FourCC codec) {
  for (const VideoCodes& codes : kVideoCodes)
    if (codes.codec == codec) return codes;
  return {codec, codec, AsNumber(codec)};
}

constexpr bool IsUncompressed(FourCC codec) { return codec == 'raw ' || codec == 'WRAW'; }

// The host names these "ms" and their tag.
constexpr bool IsAdpcm(FourCC format) { return format == 0x6D730002 || format == 0x6D730011; }

// 0 where there is none, so that no reader would know the sound.
constexpr u16 WaveTagOf(FourCC format) {
  switch (format) {
    case 'raw ':
    case 'sowt':
      return 1;
    case 'alaw':
      return 6;
    case 'ulaw':
      return 7;
    default:
      return 0;
  }
}

}  // namespace avi
