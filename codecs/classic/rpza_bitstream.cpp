/*
 * Reads and writes the size in a frame header, and finds the length of a block row by stepping
 * over its elements without decoding pixels.
 */
#include "codecs/classic/rpza_bitstream.h"

#include "support/byte_reader.h"

namespace rpza {

u32 FrameSize(std::span<const u8, kHeaderBytes> header) {
  switch (header[0]) {
    case 0xE0:
    case 0xE1:
      return header[1] << 16 | header[2] << 8 | header[3];
    case 0xF0:
      // The middle byte gives only seven bits here, so the first moves up by 15: 01 02 03 makes
      // 32768 + 512 + 3 = 33283.
      return header[1] << 15 | (header[2] & 0x7F) << 8 | header[3];
    default:
      return 0;
  }
}

void StoreFrameHeader(std::span<u8, kHeaderBytes> header, std::size_t frameSize) {
  const u32 size = frameSize <= 0xFFFFFF ? static_cast<u32>(frameSize) : 0;
  StoreBig(header.data(), 0xE1000000 | size);
}

std::optional<std::size_t> MeasureBlockRow(std::span<const u8> data, int blocksAcross) {
  ByteReader reader(data);
  for (int blocks = 0; blocks < blocksAcross;) {
    const u8 first = reader.Big<u8>();
    if (first >= 0xF0) {
      reader.Skip(1);
    } else if (first >= 0xE0) {
      reader.Skip(3);
    } else if (first >= kSkipRun) {
      const int run = RunLength(first);
      if (first >= kFourColourRun)
        reader.Skip(4 + 4 * run);
      else if (first >= kSingleColourRun)
        reader.Skip(2);
      blocks += run;
    } else {
      reader.Skip(1);
      const bool fourColours = reader.Big<u8>() & 0x80;
      // Three bytes are read by now, so 5 or 29 more complete a block of 8 or 32.
      reader.Skip(fourColours ? 5 : 29);
      ++blocks;
    }
    if (!reader.Ok()) return std::nullopt;
  }
  return reader.Position();
}

}  // namespace rpza
