#include "codecs/jpeg/transcoder/scan_reader.h"

#include <algorithm>

namespace jpeg {

// Codes are given out in order, so that they divide the 16-bit numbers between them: a code of n
// bits has the 2^(16 - n) numbers that begin with it.
void HuffmanDecoder::Build(const HuffmanCodes& codes) {
  short_ = {};
  u32 next = 0;
  const u8* value = codes.table.values.data();
  for (unsigned length = 1; length <= 16; ++length) {
    if (length == kShort + 1) {
      firstLong_ = next;
      long_.assign(0x10000 - next, {});
    }
    const u32 share = 1u << (16 - length);
    for (int i = 0; i < codes.table.counts[length - 1]; ++i, next += share) {
      const Symbol symbol{static_cast<u8>(length), *value++};
      if (length <= kShort)
        std::fill_n(&short_[next >> (16 - kShort)], share >> (16 - kShort), symbol);
      else
        std::fill_n(&long_[next - firstLong_], share, symbol);
    }
  }
}

}  // namespace jpeg
