#pragma once

#include <cstring>
#include <map>
#include <optional>
#include <vector>

#include "host/sessions.h"

// What a compression session is to be made with. The values are kept as they were set; sessions
// read them.
struct CompressionOptionsRecord {
  ~CompressionOptionsRecord();

  template <class T>
  std::optional<T> Read(FourCC propertyClass, FourCC id) const {
    const auto found = properties.find({propertyClass, id});
    if (found == properties.end() || found->second.size() != sizeof(T)) return std::nullopt;
    T value;
    std::memcpy(&value, found->second.data(), sizeof value);
    return value;
  }

  i32 references = 1;
  std::map<std::pair<FourCC, FourCC>, std::vector<u8>> properties;
};

// Kept in memory, whatever folder it is given.
struct MultiPassStorageRecord {
  explicit MultiPassStorageRecord(const TmpdRecord& given) : folder(given) {}

  TmpdRecord folder;
  i32 references = 1;
};

Status SetCompressionOption(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                            const void* value);
