#pragma once

#include <optional>
#include <span>
#include <vector>

#include "support/types.h"

// The host's sample descriptions are the standard's sample entries in native byte order. Data
// references count from 1.
namespace movie_file {

// Of a description that is whole.
std::vector<u8> EntryOfDescription(FourCC mediaType, std::span<const u8> description,
                                   u16 dataReference);

struct DecodedEntry {
  std::vector<u8> description;  // with 0 for the data reference
  u16 dataReference;
};
// Nothing for an entry that is cut short.
std::optional<DecodedEntry> DescriptionOfEntry(FourCC mediaType, std::span<const u8> entry);

}  // namespace movie_file
