#pragma once

#include <array>
#include <memory>

#include "codecs/jpeg/standard_tables.h"

namespace jpeg {

// A table as the coder uses it. The low four bits of a symbol tell how many amplitude bits follow
// its code, so each entry leaves room for them: the coder adds the amplitude and writes both at
// once.
struct HuffmanCodes {
  struct Entry {
    u32 bits = 0;
    i32 length = 0;  // 0 when the table has no code for the symbol
  };

  HuffmanTable table;
  std::array<Entry, 256> symbols{};
};

// Assigns the codes (ISO/IEC 10918-1, Annex C). Null for a table that no decoder can take: with
// more codes than its lengths have room for, the code of ones alone being reserved.
std::shared_ptr<const HuffmanCodes> BuildHuffmanCodes(const HuffmanTable& table);

// In the order in which a stream lists its tables: the lowest bit tells chrominance, the next AC.
enum HuffmanKind { kLuminanceDc, kChrominanceDc, kLuminanceAc, kChrominanceAc };
using HuffmanTables = std::array<std::shared_ptr<const HuffmanCodes>, 4>;

// The standard's own tables. All compressors may share them.
HuffmanTables BuildSharedHuffmanTables();

// In bits, of the tables that are not the standard's; 0 when all are.
int LongestOwnCode(const HuffmanTables& tables);

}  // namespace jpeg
