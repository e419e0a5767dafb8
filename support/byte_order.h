#pragma once

#include <bit>
#include <concepts>
#include <cstring>

#include "support/types.h"

static_assert(std::endian::native == std::endian::little, "both builds run on little-endian");

constexpr u16 SwapBytes(u16 value) { return __builtin_bswap16(value); }
constexpr u32 SwapBytes(u32 value) { return __builtin_bswap32(value); }
constexpr u64 SwapBytes(u64 value) { return __builtin_bswap64(value); }

// These read and write at addresses without alignment. The caller answers for the bytes being
// there; bytes of unknown length go through ByteReader and ByteWriter instead.

template <std::integral T>
T LoadLittle(const void* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

template <std::integral T>
T LoadBig(const void* from) {
  if constexpr (sizeof(T) == 1)
    return LoadLittle<T>(from);
  else
    return static_cast<T>(SwapBytes(LoadLittle<std::make_unsigned_t<T>>(from)));
}

template <std::integral T>
void StoreLittle(void* to, T value) {
  std::memcpy(to, &value, sizeof value);
}

template <std::integral T>
void StoreBig(void* to, T value) {
  if constexpr (sizeof(T) == 1)
    StoreLittle(to, value);
  else
    StoreLittle(to, SwapBytes(static_cast<std::make_unsigned_t<T>>(value)));
}
