#pragma once

#include <string>

#include "host/image_records.h"

namespace settings {

// One compressor in the list of a settings dialog.
struct CompressorEntry {
  // What it wishes of the dialogs, and publishes as 'ccop'.
  enum Option : u32 { kHasNoQuality = 0x1, kKnowsLimitKinds = 0x8 };

  Component component = 0;  // may be 0 in an entry of a client's
  FourCC codecType = 0, manufacturer = 0;
  std::string name = {};
  u32 depthFlags = 0, compressFlags = 0;  // as in CodecTraits
  u32 options = 0;
};

}  // namespace settings
