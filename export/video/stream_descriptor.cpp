/*
 * Reads the nested descriptors of an 'esds' extension into one flat StreamDescriptor. Each level
 * gets a reader over just the contents of its own descriptor, so an inner length cannot reach
 * beyond the outer one. The parts must come in a fixed order, and a missing one makes the whole
 * parse yield nothing. The decoder's configuration is not copied, so the input must outlive the
 * result.
 */
#include "export/video/stream_descriptor.h"

#include "support/byte_reader.h"

namespace exporting {
namespace {

enum Tag : u8 { kStream = 3, kDecoderConfig = 4, kDecoderSpecific = 5, kSyncLayer = 6 };
enum StreamFlag : u8 { kDependsOnStream = 0x80, kHasUrl = 0x40, kHasClockStream = 0x20 };

// The contents of the next descriptor. Its length has 7 bits in each of up to four bytes.
std::optional<std::span<const u8>> TakeDescriptor(ByteReader& reader, Tag tag) {
  // The tag is consumed even if it does not match, so a caller cannot try another tag at the same
  // place.
  if (reader.Big<u8>() != tag) return std::nullopt;
  u32 length = 0;
  for (int count = 0; count < 4; ++count) {
    const u8 byte = reader.Big<u8>();
    // A set high bit means that another length byte follows: 0x81 0x02 gives 1 * 128 + 2 = 130. A
    // fourth byte with that bit still set is rejected.
    length = length << 7 | (byte & 0x7F);
    if (byte & 0x80) continue;
    const std::span<const u8> contents = reader.Take(length);
    return reader.Ok() ? std::optional(contents) : std::nullopt;
  }
  return std::nullopt;
}

bool ParseDecoderConfig(std::span<const u8> contents, StreamDescriptor& stream) {
  ByteReader reader(contents);
  stream.objectType = reader.Big<u8>();
  // One word holds two fields: 0x15001800 gives a stream type byte of 0x15 and a buffer size of
  // 0x1800, or 6144.
  const u32 typeAndBuffer = reader.Big<u32>();
  stream.streamType = static_cast<u8>(typeAndBuffer >> 24);
  stream.bufferSize = typeAndBuffer & 0xFFFFFF;
  stream.maxBitRate = reader.Big<u32>();
  stream.averageBitRate = reader.Big<u32>();
  const auto specific = TakeDescriptor(reader, kDecoderSpecific);
  if (specific) stream.decoderConfiguration = *specific;
  return specific.has_value();
}

}  // namespace

std::optional<StreamDescriptor> ParseStreamDescriptor(std::span<const u8> extension) {
  ByteReader whole(extension);
  whole.Skip(4);  // version and flags
  const auto contents = TakeDescriptor(whole, kStream);
  if (!contents) return std::nullopt;

  StreamDescriptor stream{};
  ByteReader reader(*contents);
  stream.id = reader.Big<u16>();
  stream.flags = reader.Big<u8>();
  // Optional fields are skipped in the order in which they are stored, or the next tag would be
  // read from the wrong place. The URL begins with its own length: a byte of 5 skips 5 more.
  if (stream.flags & kDependsOnStream) reader.Skip(2);
  if (stream.flags & kHasUrl) reader.Skip(reader.Big<u8>());
  if (stream.flags & kHasClockStream) reader.Skip(2);

  const auto decoder = TakeDescriptor(reader, kDecoderConfig);
  if (!decoder || !ParseDecoderConfig(*decoder, stream)) return std::nullopt;
  const auto syncLayer = TakeDescriptor(reader, kSyncLayer);
  // An empty descriptor has no first byte to take below.
  if (!syncLayer || syncLayer->empty()) return std::nullopt;
  stream.predefinedSyncLayer = syncLayer->front();
  return stream;
}

}  // namespace exporting
