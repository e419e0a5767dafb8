/*
 * Lays out one block of memory as the buffers of a host list, anew for each call, and passes sound
 * from list to list by copying pointers and sizes instead of samples.
 */
#include "export/sound/buffer_list.h"

#include <algorithm>
#include <new>

namespace exporting {

void PointAtBuffers(SoundBufferList& list, SoundBufferList& source) {
  std::copy_n(BuffersOf(source).begin(), std::min(list.count, source.count),
              BuffersOf(list).begin());
}

// Stereo with channels apart and 4096 bytes each gets two buffers, the second 4096 bytes into the
// block; interleaved stereo gets a single buffer of two channels. The memory only grows, so
// repeated calls of one size do not allocate again.
SoundBufferList* BufferList::Prepare(const StreamFormatRecord& format, u32 bytesEach) {
  const bool apart =
      format.format == 'lpcm' && (format.formatFlags & StreamFormatRecord::kNonInterleaved) != 0;
  const u32 count = apart ? std::max<u32>(format.channelsPerFrame, 1) : 1;
  const u64 bytes = u64{count} * bytesEach;
  if (bytes > memory_.max_size()) throw std::bad_alloc();
  if (bytes > memory_.size()) memory_.resize(static_cast<std::size_t>(bytes));
  list_.resize(std::size_t{count} + 1);

  List().count = count;
  u8* data = memory_.data();
  for (SoundBuffer& buffer : BuffersOf(List())) {
    buffer = {apart ? 1 : format.channelsPerFrame, bytesEach, data};
    data += bytesEach;
  }
  return &List();
}

std::span<const u8> BufferList::FirstBuffer() {
  const SoundBuffer& buffer = BuffersOf(List()).front();
  return {static_cast<const u8*>(buffer.data), buffer.data ? buffer.byteSize : 0};
}

}  // namespace exporting
