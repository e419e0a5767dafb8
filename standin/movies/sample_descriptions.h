#pragma once

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "standin/data/places.h"
#include "standin/sound/sound_description.h"

// What a media's samples are, and where they lie.
struct SampleDescription {
  std::vector<u8> bytes;  // as clients see them: the record in native order, then its extensions
  SharedPlace place;      // null for one that a file names and that is not opened
};

// How every description begins: size, format, six reserved bytes, index of its data reference.
constexpr std::size_t kDescriptionHeaderSize = 16;

// The record at the beginning of a description, with zeros for what the bytes lack.
template <class Record>
Record RecordOfDescription(std::span<const u8> bytes) {
  Record record{};
  if (!bytes.empty()) std::memcpy(&record, bytes.data(), std::min(bytes.size(), sizeof record));
  return record;
}

// Whether the bytes hold the whole record that media of a type begin their descriptions with.
bool IsWholeDescription(FourCC mediaType, std::span<const u8> bytes);

// The index of an equal description, which is added when there is none. Those of pictures may
// differ in the data size, which compressors write after each frame; it then becomes 0.
u32 ShareDescription(FourCC mediaType, SampleDescription added,
                     std::vector<SampleDescription>& list);
