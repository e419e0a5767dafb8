#pragma once

#include <optional>
#include <span>

#include "support/types.h"

namespace exporting {

// The ES_Descriptor of ISO/IEC 14496-1, as far as it describes the decoder.
struct StreamDescriptor {
  u16 id;
  u8 flags, objectType, streamType;
  u32 bufferSize, maxBitRate, averageBitRate;
  std::span<const u8> decoderConfiguration;  // in the bytes that were parsed
  u8 predefinedSyncLayer;
};

// From an 'esds' extension; nothing for one that is cut short or lacks a part.
std::optional<StreamDescriptor> ParseStreamDescriptor(std::span<const u8> extension);

}  // namespace exporting
