#pragma once

#include <array>
#include <bit>

#include "codecs/jpeg/forward_dct.h"
#include "codecs/jpeg/huffman_codes.h"
#include "codecs/jpeg/jpeg_bit_writer.h"

namespace jpeg {

// The most that one block puts: 64 coefficients with codes of 16 bits and at most 11 more each.
inline constexpr int kMaxBlockBits = 64 * 27;

// Codes one block (ISO/IEC 10918-1, Annex F) and leaves its DC value in the predictor. False when a
// table lacks a code that the block needs; what was written is then of no use. This is the inner
// loop of the encoder: inlined, it keeps the writer in registers when that is a local variable.
[[nodiscard, gnu::always_inline]] inline bool EncodeJpegBlock(const QuantisedBlock& block,
                                                              const HuffmanCodes& dc,
                                                              const HuffmanCodes& ac,
                                                              int& predictor,
                                                              JpegBitWriter& writer) {
  i32 missing = 0;  // negative once a code had no length
  const auto put = [&](const HuffmanCodes::Entry& code) {
    missing |= code.length - 1;
    writer.Put(code.bits, code.length);
  };

  put(dc.CodeOf(0, block.coefficients[0] - predictor));
  predictor = block.coefficients[0];

  int previous = 0;
  for (u64 rest = block.nonZero & ~u64{1}; rest != 0; rest &= rest - 1) {
    const int k = std::countr_zero(rest);
    int run = k - previous - 1;
    for (; run > 15; run -= 16) put(ac.symbols[0xF0]);
    const int value = block.coefficients[k];
    const auto small = static_cast<u32>(value + HuffmanCodes::kSmall);
    if (small < 2 * HuffmanCodes::kSmall) [[likely]]
      put(ac.small[run][small]);
    else
      put(ac.CodeOf(run, value));
    previous = k;
  }
  if (previous < 63) put(ac.symbols[0x00]);
  return missing >= 0;
}

}  // namespace jpeg
