#pragma once

#include <map>
#include <vector>

#include "host/sessions.h"

// What a compression session is to be made with. The values are kept as they were set; sessions
// read them.
struct CompressionOptionsRecord {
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
void ReleaseCompressionOptions(CompressionOptions options);
void ReleasePassStorage(MultiPassStorage storage);
