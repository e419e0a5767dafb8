/*
 * Uses the C runtime's aligned blocks, which only _aligned_free may release, never plain free.
 */
#include "os/memory.h"

#include <malloc.h>

constexpr std::size_t kAlignment = 16;

void* AllocateAligned(std::size_t size) { return _aligned_malloc(size, kAlignment); }
void* ResizeAligned(void* memory, std::size_t size) {
  return _aligned_realloc(memory, size, kAlignment);
}
void FreeAligned(void* memory) { _aligned_free(memory); }
