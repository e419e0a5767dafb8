/*
 * Turns the header that FindHeader locates into a Header, with the encoding byte choosing among
 * three layouts. Fields are read by their place in the header, not in sequence, and whether the
 * reads stayed within the resource is asked once, at the end.
 */
#include "codecs/audio/sound_resource.h"

namespace sound_resource {
namespace {

template <class T>
T FieldAt(ByteReader& header, std::size_t place) {
  header.Seek(place);
  return header.Little<T>();
}

}  // namespace

std::optional<Header> ReadHeader(std::span<const u8> resource) {
  const std::optional<u32> offset = FindHeader(resource);
  if (!offset || *offset > resource.size()) return std::nullopt;
  ByteReader fields(resource.subspan(*offset));

  Header header;
  header.rate = FieldAt<u32>(fields, kRateAt);
  const auto encoding = static_cast<Encoding>(FieldAt<u8>(fields, kEncodingAt));
  if (encoding == Encoding::kStandard) {
    header.frames = FieldAt<u32>(fields, kChannelsAt);
  } else {
    header.channels = FieldAt<u32>(fields, kChannelsAt);
    header.frames = FieldAt<u32>(fields, kFramesAt);
  }
  if (encoding == Encoding::kExtended) {
    header.sampleSize = FieldAt<u16>(fields, kExtendedSampleSizeAt);
  } else if (encoding == Encoding::kCompressed) {
    header.format = FieldAt<FourCC>(fields, kFormatAt);
    header.compressionId = FieldAt<i16>(fields, kCompressionIdAt);
    header.sampleSize = FieldAt<u16>(fields, kCompressedSampleSizeAt);
  } else if (encoding != Encoding::kStandard) {
    return std::nullopt;
  }

  // The last extended field read ends at byte 50, so this seek makes the check cover all 64. It
  // also finds the samples: a standard header at 20 puts them at 42.
  fields.Seek(encoding == Encoding::kStandard ? kStandardHeaderBytes : kLongHeaderBytes);
  header.dataOffset = *offset + static_cast<u32>(fields.Position());
  return fields.Ok() ? std::optional(header) : std::nullopt;
}

}  // namespace sound_resource
