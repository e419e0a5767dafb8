#pragma once

#include <optional>
#include <span>

#include "support/byte_reader.h"

// A sound resource ('snd '), in native byte order: a list of commands, one of which says where the
// sound's header is. The samples follow that header.
//
//   format 1: u16 1, i16 n, n modifiers of 6 bytes, i16 m, m commands
//   format 2: u16 2, i16 reference count,           i16 m, m commands
//   command:  u16 code, i16 parameter, u32 parameter
namespace sound_resource {

constexpr std::size_t kModifierBytes = 6;
constexpr u16 kSoundCommand = 0x8050, kBufferCommand = 0x8051;  // both name a header

enum class Encoding : u8 {
  kStandard = 0,  // one channel of unsigned bytes
  kCompressed = 0xFE,
  kExtended = 0xFF,
};
enum CompressionId : i16 { kByFormat = -1, kNotCompressed = 0, kKova3 = 3, kKova6 = 4 };

// Places in a header.
constexpr std::size_t kChannelsAt = 4;  // u32; the standard header has its frames there
constexpr std::size_t kRateAt = 8;      // u32, 16.16
constexpr std::size_t kEncodingAt = 20, kBaseNoteAt = 21;
constexpr std::size_t kStandardHeaderBytes = 22;
constexpr std::size_t kFramesAt = 22;        // u32; a compressed frame is a packet of all channels
constexpr std::size_t kExtendedRateAt = 26;  // an 80-bit float
constexpr std::size_t kFormatAt = 40;        // compressed
constexpr std::size_t kExtendedSampleSizeAt = 48;  // u16
constexpr std::size_t kCompressionIdAt = 56, kCompressedSampleSizeAt = 62;
constexpr std::size_t kLongHeaderBytes = 64;

// The offset that the first command with a header names; it may lie anywhere.
inline std::optional<u32> FindHeader(std::span<const u8> resource) {
  ByteReader reader(resource);
  const u16 format = reader.Little<u16>();
  const i16 modifiers = reader.Little<i16>();
  if (format != 2 && (format != 1 || modifiers < 0)) return std::nullopt;
  if (format == 1) reader.Skip(modifiers * kModifierBytes);
  for (i16 commands = reader.Little<i16>(); commands > 0; --commands) {
    const u16 code = reader.Little<u16>();
    reader.Skip(sizeof(i16));
    const u32 offset = reader.Little<u32>();
    if (!reader.Ok()) break;
    if (code == kSoundCommand || code == kBufferCommand) return offset;
  }
  return std::nullopt;
}

// Any of the three headers.
struct Header {
  u32 channels = 1, rate = 0, frames = 0;
  u16 sampleSize = 8;
  i16 compressionId = kNotCompressed;
  std::optional<FourCC> format;  // only the compressed header names one
  u32 dataOffset = 0;            // within the resource
};

// None unless it lies whole in the resource. Its number of frames is only a claim.
std::optional<Header> ReadHeader(std::span<const u8> resource);

}  // namespace sound_resource
