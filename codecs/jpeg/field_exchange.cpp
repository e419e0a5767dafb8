/*
 * Builds a frame of two fields out of fields cut from one or two others. ChooseFields turns the
 * flags into two lookups, FindField checks each field's header and limits its bytes, and
 * JoinFields copies both behind one another while it rewrites the link between them. The chosen
 * fields are views into the source frames, which must stay alive until the join is done.
 */
#include "codecs/jpeg/field_exchange.h"

#include "codecs/jpeg/markers.h"

namespace jpeg {
namespace {

std::optional<StoredField> FindField(std::span<const u8> frame, bool second, bool hasMarkers) {
  const auto position = hasMarkers ? FindMotionJpegHeader(frame) : std::size_t{0};
  if (!position) return std::nullopt;
  ByteReader reader(frame);
  reader.Seek(*position);
  const std::optional<MotionJpegHeader> header = ReadMotionJpegHeader(reader);
  if (!header) return std::nullopt;
  // The first field's header leads to the second, which is then read as the first field of what is
  // left of the frame. An offset of 0 means that no field follows.
  if (second) {
    if (header->nextFieldOffset == 0 || header->nextFieldOffset > frame.size()) return std::nullopt;
    return FindField(frame.subspan(header->nextFieldOffset), false, hasMarkers);
  }
  // The size counts from the start of the field, not from its header, so it has to reach at least
  // past the header just read.
  if (header->paddedFieldSize < reader.Position() || header->paddedFieldSize > frame.size())
    return std::nullopt;
  return StoredField{frame.first(header->paddedFieldSize), *position};
}

// Only the four bytes at 16 past the header position are replaced, so the copy is as long as the
// field.
void CopyField(const StoredField& field, std::size_t nextFieldOffset, ByteWriter& writer) {
  constexpr std::size_t kNextFieldOffsetPlace = 16;
  const std::size_t place = field.headerPosition + kNextFieldOffsetPlace;
  writer.Bytes(field.bytes.first(place));
  writer.Big(static_cast<u32>(nextFieldOffset));
  writer.Bytes(field.bytes.subspan(place + sizeof(u32)));
}

}  // namespace

std::optional<FieldPair> ChooseFields(u32 flags, std::span<const u8> frame1,
                                      std::span<const u8> frame2, bool hasMarkers) {
  // Bit 2 * source + place names a source: 0x06 sets bits 1 and 2, so the first field comes from
  // source 1 and the second from source 0. The first source found is final; when its field cannot
  // be read, no other is tried.
  const auto choose = [&](int place) -> std::optional<StoredField> {
    // The four fields are numbered through; of several that are named, this order decides.
    for (const int source : {3, 0, 1, 2})
      if (flags >> (2 * source + place) & 1)
        return FindField(source < 2 ? frame1 : frame2, source % 2 != 0, hasMarkers);
    return std::nullopt;
  };
  const std::optional<StoredField> first = choose(0), second = choose(1);
  if (!first || !second) return std::nullopt;
  return FieldPair{*first, *second};
}

void JoinFields(const FieldPair& fields, std::span<u8> output) {
  ByteWriter writer(output);
  // The second field follows directly, so the link in the first is the first one's own length; the
  // 0 in the second ends the chain.
  CopyField(fields.first, fields.first.bytes.size(), writer);
  CopyField(fields.second, 0, writer);
}

}  // namespace jpeg
