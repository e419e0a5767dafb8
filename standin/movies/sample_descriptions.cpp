/*
 * Checks that sample descriptions are long enough and keeps a list of them free of needless
 * repeats. Samples refer to a description by its index, so entries are changed in place or added
 * at the end, never moved.
 */
#include "standin/movies/sample_descriptions.h"

#include <algorithm>

#include "host/image_records.h"
#include "host/sound.h"

namespace {

// Needs a whole picture description; shorter bytes would put the field outside the span.
std::vector<u8> WithoutDataSize(std::vector<u8> picture) {
  std::ranges::fill(std::span(picture).subspan(offsetof(ImageFormatDesc, dataSize), sizeof(i32)),
                    0);
  return picture;
}

}  // namespace

bool IsWholeDescription(FourCC mediaType, std::span<const u8> bytes) {
  if (mediaType == 'vide') return bytes.size() >= sizeof(ImageFormatDesc);
  // The length depends on the version inside the record, which reads as 0 where the bytes are too
  // short to hold it.
  if (mediaType == 'soun')
    return bytes.size() >= SoundRecordSize(RecordOfDescription<SoundFormatDesc>(bytes).version);
  return bytes.size() >= kDescriptionHeaderSize;
}

u32 ShareDescription(FourCC mediaType, SampleDescription added,
                     std::vector<SampleDescription>& list) {
  // Searches from the newest back. Only descriptions with the same place can be shared.
  for (u32 index = static_cast<u32>(list.size()); index-- > 0;) {
    SampleDescription& known = list[index];
    if (known.place != added.place) continue;
    if (known.bytes == added.bytes) return index;
    if (mediaType == 'vide' && WithoutDataSize(known.bytes) == WithoutDataSize(added.bytes)) {
      // One size cannot stand for both, so the shared entry gives it up.
      known.bytes = WithoutDataSize(known.bytes);
      return index;
    }
  }
  // Must come before the move below, which empties `added`. The place must not be null.
  NoteSamplesIn(*added.place);
  list.push_back(std::move(added));
  return static_cast<u32>(list.size()) - 1;
}
