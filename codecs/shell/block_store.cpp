/*
 * Puts an 8-byte header in front of each block with the handle that holds it, so that freeing
 * needs no more than the block's pointer. The size with the header chooses the source to try
 * first.
 */
#include "codecs/shell/block_store.h"

#include <cstring>

#include "host/memory.h"

namespace {

// Lies in front of every block.
struct alignas(8) Header {
  Handle handle;  // that holds the block and stays locked; 0 for a block from a zone
};
static_assert(sizeof(Header) == 8);

constexpr u32 kLargeFrom = 32728;  // bytes, with the header

Header* FromZone(u32 size) {
  void* block = HostBlockNewZeroedA(size);
  if (!block) block = HostBlockNewZeroedSharedA(size);
  return block ? new (block) Header{} : nullptr;
}

Header* FromTemporaryMemory(u32 size) {
  Handle handle = nullptr;
  HostTempHandleNew(size, &handle);
  if (!handle) return nullptr;
  Status status = kSuccess;
  HostTempHandleLockA(handle, &status);
  if (status != kSuccess) {
    HostTempHandleReleaseA(handle, &status);
    return nullptr;
  }
  // The zone calls give zeroed blocks; this memory has to be cleared here.
  std::memset(*handle, 0, size);
  return new (*handle) Header{handle};
}

}  // namespace

void* NewStoreBlock(u32 size) {
  // Keeps the sum below from wrapping.
  if (size > INT32_MAX - sizeof(Header)) return nullptr;
  const u32 total = size + sizeof(Header);
  // 32719 bytes make 32727 and go to a zone first; 32720 make 32728 and go to temporary memory.
  const bool large = total >= kLargeFrom;
  Header* header = large ? FromTemporaryMemory(total) : FromZone(total);
  if (!header) header = large ? FromZone(total) : FromTemporaryMemory(total);
  return header ? header + 1 : nullptr;
}

void FreeStoreBlock(void* block) {
  if (!block) return;
  Header* const header = static_cast<Header*>(block) - 1;
  const Handle handle = header->handle;
  if (!handle) return HostBlockReleaseA(header);
  Status status = kSuccess;
  HostTempHandleUnlockA(handle, &status);
  HostTempHandleReleaseA(handle, &status);
}
