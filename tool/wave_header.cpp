/*
 * Reads the chunks of a WAVE file up to its sound, and answers the format and, where it can be
 * believed, the length. It only ever reads forward, so pipes work too, and on success the file
 * stands at the first sample. A usable 'fmt ' chunk must come before 'data'; other chunks are
 * passed over.
 */
#include "tool/wave_header.h"

#include <algorithm>
#include <vector>

#include "support/byte_reader.h"

namespace {

enum FormatTag : u16 { kIntegerTag = 1, kFloatTag = 3, kExtensibleTag = 0xFFFE };
constexpr u32 kLongestFormat = 40;

// Writers to a pipe put the largest size, or one just below 2 GB. A recorder that lost its power
// left 0, also for what follows in the file, where truly empty sound may have other chunks behind
// it.
bool MeansUnknown(u32 size, bool isLast) {
  // The second test takes in 0x7FFF0000 to 0x7FFFFFFF.
  return size == UINT32_MAX || size >> 16 == 0x7FFF || (size == 0 && isLast);
}

std::vector<u8> Read(std::FILE* file, u32 count) {
  std::vector<u8> bytes(count);
  bytes.resize(std::fread(bytes.data(), 1, count, file));
  return bytes;
}

// Pipes cannot seek.
void Skip(std::FILE* file, u64 count) {
  while (count > 0 && std::fgetc(file) != EOF) --count;
}

std::optional<StreamFormatRecord> FormatOf(ByteReader chunk) {
  u16 tag = chunk.Little<u16>();
  const u32 channels = chunk.Little<u16>(), rate = chunk.Little<u32>();
  chunk.Skip(4);
  const u32 frameBytes = chunk.Little<u16>(), bits = chunk.Little<u16>();
  if (tag == kExtensibleTag) {
    // Behind the size of the extension, the valid bits and the speaker mask, the subformat begins
    // with the actual tag.
    chunk.Skip(8);
    tag = chunk.Little<u16>();
  }
  const bool known = tag == kFloatTag ? bits == 32 || bits == 64
                                      : tag == kIntegerTag && bits % 8 == 0 && bits <= 32;
  // Two channels of 16 bits need frames of 4 bytes. No bits or no channels would need 0, which is
  // refused as well.
  if (!chunk.Ok() || !known || rate == 0 || rate > INT32_MAX || frameBytes == 0 ||
      frameBytes != channels * bits / 8)
    return std::nullopt;
  u32 flags = StreamFormatRecord::kPacked;
  // Samples of 8 bits are unsigned in WAVE files, so they get no flag.
  if (bits > 8)
    flags |= tag == kFloatTag ? StreamFormatRecord::kFloat : StreamFormatRecord::kSigned;
  return StreamFormatRecord{f64(rate), 'lpcm', flags, frameBytes, 1, frameBytes, channels, bits, 0};
}

}  // namespace

std::optional<WaveHeader> ReadWaveHeader(std::FILE* file) {
  const std::vector<u8> beginning = Read(file, 12);
  ByteReader form(beginning);
  const bool isRiff = form.Big<FourCC>() == 'RIFF';
  const u64 end = u64{8} + form.Little<u32>();
  if (!isRiff || form.Big<FourCC>() != 'WAVE') return std::nullopt;
  std::optional<StreamFormatRecord> format;
  for (u64 place = beginning.size();;) {
    const std::vector<u8> bytes = Read(file, 8);
    ByteReader header(bytes);
    const FourCC id = header.Big<FourCC>();
    const u32 size = header.Little<u32>();
    if (!header.Ok() || (id == 'data' && !format)) return std::nullopt;
    place += bytes.size();
    if (id == 'data')
      return WaveHeader{*format,
                        MeansUnknown(size, end <= place) ? std::nullopt : std::optional(size)};
    // The limit also keeps a huge size in a damaged header from being allocated.
    const std::vector<u8> contents = Read(file, std::min(size, kLongestFormat));
    if (id == 'fmt ') format = FormatOf(ByteReader(contents));
    // Chunks are padded to an even length: 5 bytes take up 6. In 64 bits the largest size cannot
    // overflow.
    const u64 padded = u64{size} + size % 2;
    Skip(file, padded - contents.size());
    place += padded;
  }
}
