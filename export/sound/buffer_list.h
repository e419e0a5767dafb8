#pragma once

#include <span>
#include <vector>

#include "host/stream_formats.h"

namespace exporting {

// Lets the buffers of one list point at those of another, as far as both have any.
void PointAtBuffers(SoundBufferList& list, SoundBufferList& source);

// Memory for sound on its way through the host: one buffer for interleaved channels, else one each.
class BufferList {
 public:
  // The list, with that many bytes in every buffer. Converters and mixers change its sizes and
  // point it elsewhere, so ask for it anew before each call. Throws std::bad_alloc.
  SoundBufferList* Prepare(const StreamFormatRecord& format, u32 bytesEach);

  // The list as the host left it.
  SoundBufferList& List() { return *reinterpret_cast<SoundBufferList*>(list_.data()); }
  std::span<const u8> FirstBuffer();

 private:
  std::vector<SoundBuffer> list_;  // the first one is room for the count
  std::vector<u8> memory_;
};

}  // namespace exporting
