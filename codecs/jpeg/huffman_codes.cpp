/*
 * Counts up through the code lengths to give each symbol its code, shifted to leave room for the
 * amplitude, and then works out the codes of small values from those, so symbols must be filled
 * before small.
 */
#include "codecs/jpeg/huffman_codes.h"

namespace jpeg {

std::shared_ptr<const HuffmanCodes> BuildHuffmanCodes(const HuffmanTable& table) {
  if (table.ValueCount() > 256) return nullptr;
  const auto codes = std::make_shared<HuffmanCodes>();
  codes->table = table;
  u32 code = 0;
  const u8* value = table.values.data();
  for (int length = 1; length <= 16; ++length) {
    code <<= 1;
    for (int i = 0; i < table.counts[length - 1]; ++i, ++code, ++value) {
      const int amplitudeBits = *value & 15;
      codes->symbols[*value] = {code << amplitudeBits, length + amplitudeBits};
    }
    // Here code is one past the last code of this length, so reaching 1 << length means that the
    // code of ones was given out: counts of 1, 1, 2 end length 3 at 8.
    if (code >= 1u << length) return nullptr;
  }
  for (int run = 0; run < 16; ++run)
    for (int value = -HuffmanCodes::kSmall; value < HuffmanCodes::kSmall; ++value)
      codes->small[run][value + HuffmanCodes::kSmall] = codes->CodeOf(run, value);
  return codes;
}

const HuffmanTables& StandardHuffmanTables() {
  static const HuffmanTables tables{
      BuildHuffmanCodes(kLuminanceDcHuffman), BuildHuffmanCodes(kChrominanceDcHuffman),
      BuildHuffmanCodes(kLuminanceAcHuffman), BuildHuffmanCodes(kChrominanceAcHuffman)};
  return tables;
}

int LongestOwnCode(const HuffmanTables& tables) {
  const HuffmanTables& standard = StandardHuffmanTables();
  int longest = 0;
  for (std::size_t kind = 0; kind < tables.size(); ++kind) {
    const HuffmanTable &own = tables[kind]->table, &usual = standard[kind]->table;
    if (own.counts == usual.counts && own.values == usual.values) continue;
    // A length no longer than the longest so far can't change the result, so the search starts
    // above it.
    for (int length = longest + 1; length <= 16; ++length)
      if (own.counts[length - 1] != 0) longest = length;
  }
  return longest;
}

}  // namespace jpeg
