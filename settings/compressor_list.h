#pragma once

#include <span>
#include <vector>

#include "settings/compressor_entry.h"

namespace settings {

// The registered compressors that the dialog of a settings instance may offer, in the host's order.
// allowedTypes is a handle of codec types, or null for all.
Status ListCompressors(Instance settings, Handle allowedTypes, std::vector<CompressorEntry>* list);

// Entries of the same name keep their order.
void SortByName(std::span<CompressorEntry> list);

}  // namespace settings
