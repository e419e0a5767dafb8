#pragma once

#include <span>

#include "support/types.h"

namespace settings {

// What is known of one type of setting. Stored settings are big-endian, but for some
// parts that have always been stored in native byte order.
struct RecordType {
  static constexpr u32 kAnySize = 0xFFFFFFFF;
  enum Use : u8 {
    kSetting,
    kVideoSetting,  // for clients that compress video only
    kCarried,       // not served, but kept and converted with the rest
  };

  FourCC type;
  u32 size;  // of the data
  // The stored form, field by field: '4' and '2' are big-endian numbers of so many bytes, '=' is
  // four bytes in native order, '+' repeats the field before it to the end. The rest is
  // single bytes.
  const char* fields;
  Use use = kSetting;
  bool bigEndianType = true;  // else the type, too, is stored in native order
};

// Null for a type that is not known.
const RecordType* FindRecordType(FourCC type);

// Turns data from native order to the stored form, or back.
void SwapFields(const RecordType& type, std::span<u8> data);

// Whether data, in native order, is a whole record of its type.
bool IsSound(const RecordType& type, std::span<const u8> data);

}  // namespace settings
