#include "codecs/jpeg/block_coder.h"

#include <bit>
#include <cstdlib>

namespace jpeg {

bool EncodeJpegBlock(const QuantisedBlock& block, const HuffmanCodes& dc, const HuffmanCodes& ac,
                     int& predictor, JpegBitWriter& writer) {
  JpegBitWriter bits = writer;  // a copy stays in registers
  i32 missing = 0;              // negative once a code had no length

  const auto putCode = [&](const HuffmanCodes::Entry& code, u32 amplitude) {
    missing |= code.length - 1;
    bits.Put(code.bits | amplitude, code.length);
  };
  const auto putValue = [&](const HuffmanCodes& codes, int run, int value) {
    const int size = std::bit_width(static_cast<u32>(std::abs(value)));
    // A negative value is written as value - 1, of which the sign needs no bit.
    const u32 amplitude = (value + (value >> 31)) & ((1u << size) - 1);
    putCode(codes.symbols[run * 16 + size], amplitude);
  };

  putValue(dc, 0, block.coefficients[0] - predictor);
  predictor = block.coefficients[0];

  int previous = 0;
  for (u64 rest = block.nonZero & ~u64{1}; rest != 0; rest &= rest - 1) {
    const int k = std::countr_zero(rest);
    int run = k - previous - 1;
    for (; run > 15; run -= 16) putCode(ac.symbols[0xF0], 0);
    putValue(ac, run, block.coefficients[k]);
    previous = k;
  }
  if (previous < 63) putCode(ac.symbols[0x00], 0);

  writer = bits;
  return missing >= 0;
}

}  // namespace jpeg
