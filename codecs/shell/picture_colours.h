/*
 * Copies the colour table of a picture's image description into a vector of 8-bit colours, leaving
 * it empty when the host fails or has no table.
 */
#pragma once

#include <algorithm>
#include <vector>

#include "codecs/pixels/format.h"
#include "host/images.h"
#include "host/owned.h"

// The colour table of a picture, in 8 bits each; none where its description has none.
inline Status ReadPictureColours(ImageDescHandle description,
                                 std::vector<pixels::Colour>& colours) {
  Owned<ColourTable, HostColourTableRelease> table;
  colours.clear();
  const Status status = HostImageDescGetColourTable(description, table.Out());
  if (status != kSuccess || !table) return status;
  const auto& record = *static_cast<const ColourTableRecord*>(*table.Get());
  // size is the last index, not a count: 255 means 256 entries. The second test keeps the loop
  // inside the array.
  for (std::size_t i = 0; i <= record.size && i < std::size(record.entries); ++i) {
    const ColourEntry& entry = record.entries[i];
    colours.push_back({255, static_cast<u8>(entry.red >> 8), static_cast<u8>(entry.green >> 8),
                       static_cast<u8>(entry.blue >> 8)});
  }
  return kSuccess;
}
