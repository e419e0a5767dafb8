#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "support/status.h"

// The headers of AIFF and AIFC, WAVE and Sun audio files. The samples follow right behind.
namespace soundfile {

// What an exporter writes; each is its subtype too.
constexpr FourCC kAiff = 'AIFF', kWave = 'WAVE', kSunAudio = 'ULAW';
constexpr FourCC kResourceFile = 'sfil', kResource = 'snd ';

constexpr bool HasFileHeader(FourCC fileType) {
  return fileType == kAiff || fileType == kWave || fileType == kSunAudio;
}

// All that a header says of its sound, but for the length.
struct FileSound {
  // Linear PCM in the file's own form: in WAVE little-endian, and unsigned for 8 bits; elsewhere
  // big-endian and signed.
  static constexpr FourCC kIntegers = 'NONE';

  FourCC coding = kIntegers;  // or 'fl32', 'fl64' or a compressor's code
  f64 sampleRate = 0;
  u32 channels = 0, sampleBits = 0;
  u32 packetBytes = 0;  // of all channels; 0 when that is not known

  // Only AIFF and AIFC have room for these.
  std::string codingName = "unknown";
  std::optional<std::vector<u8>> codecSettings = {};
  std::optional<std::vector<u8>> channelLayout = {};  // big-endian
};

// A packet of linear PCM is one frame. Their number counts only where their size is not known.
struct DataTotals {
  u32 bytes = 0, packets = 0;
};

// The header is as long for no data as for any, and empty for a type that has none. kBadParameter
// for sound that the file cannot describe. Throws std::bad_alloc.
Status BuildFileHeader(FourCC fileType, const FileSound& sound, DataTotals totals,
                       std::vector<u8>& header);

// Whether a file begins with a header for no data, of these or of others' making. Its first
// kBytesThatTell are enough to know.
constexpr std::size_t kBytesThatTell = 44;
bool BeginsWithoutSound(std::span<const u8> file);

// The zero bytes that end a file behind its data.
constexpr u32 PaddingBehind(FourCC fileType, u32 dataBytes) {
  return fileType == kAiff ? dataBytes % 2 : 0;
}

// With more data, a header and a pad byte, sizes of 32 bits would wrap.
constexpr u32 MostDataBytes(u32 headerSize) { return UINT32_MAX - headerSize - 1; }

}  // namespace soundfile
