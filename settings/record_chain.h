#pragma once

#include <bit>
#include <optional>
#include <vector>

#include "support/byte_reader.h"

// The flat form of settings: {u32 size with these 8 bytes, u32 type, data} for each record, then a
// u32 0.
namespace settings {

constexpr u32 kRecordHeaderSize = 8;

struct RecordView {
  FourCC type;  // read in native order
  std::span<const u8> data;

  // Nothing when the data are of another size.
  template <class T>
  std::optional<T> As() const {
    if (data.size() != sizeof(T)) return std::nullopt;
    T value;
    std::memcpy(&value, data.data(), sizeof value);
    return value;
  }
};

struct RecordChain {
  std::vector<RecordView> records;  // as far as they fit the bytes
  bool whole = false;               // all did, and the end was there
};

inline RecordChain ReadRecords(std::span<const u8> flat, std::endian sizes = std::endian::native) {
  RecordChain chain;
  for (ByteReader reader(flat);;) {
    const u32 size = sizes == std::endian::big ? reader.Big<u32>() : reader.Little<u32>();
    chain.whole = reader.Ok() && size == 0;
    if (size < kRecordHeaderSize) return chain;
    const RecordView record{reader.Little<FourCC>(), reader.Take(size - kRecordHeaderSize)};
    if (!reader.Ok()) return chain;
    chain.records.push_back(record);
  }
}

template <class T>
std::span<const u8> BytesOfValue(const T& value) {
  return {reinterpret_cast<const u8*>(&value), sizeof value};
}

// Builds a chain in native order.
class RecordBuilder {
 public:
  void Add(FourCC type, std::span<const u8> data) {
    const u32 header[] = {static_cast<u32>(kRecordHeaderSize + data.size()), type};
    for (const std::span<const u8> part : {BytesOfValue(header), data})
      bytes_.insert(bytes_.end() - kEndSize, part.begin(), part.end());
  }
  template <class T>
  void AddValue(FourCC type, const T& value) {
    Add(type, BytesOfValue(value));
  }

  const std::vector<u8>& Bytes() const { return bytes_; }

 private:
  static constexpr int kEndSize = 4;

  std::vector<u8> bytes_ = std::vector<u8>(kEndSize);
};

}  // namespace settings
