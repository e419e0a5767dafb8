/*
 * Relies on malloc itself, which aligns to 16 bytes on 64-bit Linux.
 */
#include "os/memory.h"

#include <cstdlib>

void* AllocateAligned(std::size_t size) { return std::malloc(size); }
void* ResizeAligned(void* memory, std::size_t size) { return std::realloc(memory, size); }
void FreeAligned(void* memory) { std::free(memory); }
