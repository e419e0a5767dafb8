#pragma once

#include <cstddef>

// malloc, realloc and free for memory that is aligned to 16 bytes; the malloc of 32-bit Windows
// gives 8.
void* AllocateAligned(std::size_t size);
void* ResizeAligned(void* memory, std::size_t size);
void FreeAligned(void* memory);
