/*
 * Groups packets into sample references: sizes of 100, 100 and 80 give 200 bytes in 2 samples at
 * offset 0, then 80 bytes in 1 at offset 200.
 */
#pragma once

#include <span>
#include <vector>

#include "host/audio_converters.h"
#include "host/media.h"

namespace exporting {

// Packets of one size that follow one another share a reference.
inline std::vector<SampleReference> ReferencesTo(std::span<const PacketDescription> packets,
                                                 u32 duration) {
  std::vector<SampleReference> references;
  i64 offset = 0;
  u32 lastSize = 0;
  for (const PacketDescription& packet : packets) {
    // The test for empty catches a first packet of 0 bytes, which equals the initial lastSize.
    if (references.empty() || packet.byteSize != lastSize)
      references.push_back({offset, 0, duration, 0, 0});
    references.back().dataSize += lastSize = packet.byteSize;
    ++references.back().sampleCount;
    offset += packet.byteSize;
  }
  return references;
}

}  // namespace exporting
