#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/stream_formats.h"

// Clients have their sound in lists of one buffer, or of one for each channel; chains have it
// interleaved.

// A list for a client's procedure to fill in.
class EmptyBufferList {
 public:
  // It has the buffers of the format, with their channels and no data.
  SoundBufferList& For(const StreamFormatRecord& format);

 private:
  std::vector<SoundBufferList> memory_;
};

// How many packets a list has, or has room for; nothing when it is not one of that format, which
// has packets of a fixed size.
std::optional<u32> PacketsIn(SoundBufferList& list, const StreamFormatRecord& format);

// The other three take lists that PacketsIn has passed, and no more packets than it answered.
std::span<const u8> Interleaved(SoundBufferList& list, const StreamFormatRecord& format,
                                u32 packets, std::vector<u8>& scratch);
void StoreInterleaved(std::span<const u8> bytes, const StreamFormatRecord& format,
                      SoundBufferList& list, u32 firstPacket);
void SetByteSizes(SoundBufferList& list, const StreamFormatRecord& format, u32 packets);
