#pragma once

#include <array>

#include "codecs/jpeg/standard_tables.h"

namespace jpeg {

// A Huffman table as the coder uses it. The low four bits of a symbol tell how many amplitude bits
// follow its code, so each entry leaves room for them: the coder adds the amplitude and writes both
// at once.
struct HuffmanCodes {
  struct Entry {
    u32 bits = 0;
    i32 length = 0;  // 0 when the table has no code for the symbol
  };
  std::array<Entry, 256> symbols{};
};

// Assigns the codes (ISO/IEC 10918-1, Annex C). False for a table that no decoder can take: with
// more codes than its lengths have room for, of which the one of ones alone is reserved.
constexpr bool BuildHuffmanCodes(const HuffmanTable& table, HuffmanCodes& codes) {
  codes = {};
  if (table.ValueCount() > 256) return false;
  u32 code = 0;
  const u8* value = table.values.data();
  for (int length = 1; length <= 16; ++length) {
    code <<= 1;
    for (int i = 0; i < table.counts[length - 1]; ++i, ++code, ++value)
      codes.symbols[*value] = {code << (*value & 15), length + (*value & 15)};
    if (code >= 1u << length) return false;
  }
  return true;
}

}  // namespace jpeg
