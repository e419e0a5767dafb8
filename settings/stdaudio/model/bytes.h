#pragma once

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "settings/record_chain.h"

// Values travel as bytes, which need not be aligned.
namespace stdaudio {

using Bytes = std::vector<u8>;
using ByteView = std::span<const u8>;
using settings::BytesOfValue;

inline Bytes CopyOf(ByteView bytes) { return {bytes.begin(), bytes.end()}; }

template <class T>
ByteView BytesOfList(const std::vector<T>& list) {
  return {reinterpret_cast<const u8*>(list.data()), list.size() * sizeof(T)};
}

// What the bytes are too few for stays 0.
template <class T>
T ValueOf(ByteView bytes) {
  T value{};
  std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof value), reinterpret_cast<u8*>(&value));
  return value;
}

// The whole entries.
template <class T>
std::vector<T> ListOf(ByteView bytes) {
  std::vector<T> list(bytes.size() / sizeof(T));
  std::copy_n(bytes.begin(), list.size() * sizeof(T), reinterpret_cast<u8*>(list.data()));
  return list;
}

// As host routines take them: null for none.
inline const void* AddressOf(ByteView bytes) { return bytes.empty() ? nullptr : bytes.data(); }
inline u32 SizeOf(ByteView bytes) { return static_cast<u32>(bytes.size()); }

inline bool Holds(std::span<const u32> list, u32 value) {
  return std::ranges::find(list, value) != list.end();
}

}  // namespace stdaudio
