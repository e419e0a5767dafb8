#pragma once

#include <array>
#include <bit>

#include "codecs/jpeg/forward_dct.h"
#include "codecs/jpeg/huffman_codes.h"
#include "codecs/jpeg/jpeg_bit_writer.h"

namespace jpeg {

// The most that one block puts: 64 coefficients with codes of 16 bits and at most 11 more each.
inline constexpr int kMaxBlockBits = 64 * 27;

// How JPEG writes a value: its size, the number of bits of its magnitude, selects the code, and
// that many amplitude bits follow. A negative value has those of value - 1.
struct Amplitude {
  u16 bits, size;
};
inline constexpr int kMaxValue = 2046;  // a difference of two DC values
inline constexpr auto kAmplitudes = [] {
  std::array<Amplitude, 2 * kMaxValue + 1> amplitudes{};
  for (int value = -kMaxValue; value <= kMaxValue; ++value) {
    const int size = std::bit_width(static_cast<u32>(value < 0 ? -value : value));
    const int bits = (value < 0 ? value - 1 : value) & ((1 << size) - 1);
    amplitudes[value + kMaxValue] = {static_cast<u16>(bits), static_cast<u16>(size)};
  }
  return amplitudes;
}();

// Codes one block (ISO/IEC 10918-1, Annex F) and leaves its DC value in the predictor. False when a
// table lacks a code that the block needs; what was written is then of no use. This is the inner
// loop of the encoder: inlined, it keeps the writer in registers when that is a local variable.
[[nodiscard, gnu::always_inline]] inline bool EncodeJpegBlock(const QuantisedBlock& block,
                                                              const HuffmanCodes& dc,
                                                              const HuffmanCodes& ac,
                                                              int& predictor,
                                                              JpegBitWriter& writer) {
  i32 missing = 0;  // negative once a code had no length
  const auto put = [&](const HuffmanCodes::Entry& code, u32 amplitude) {
    missing |= code.length - 1;
    writer.Put(code.bits | amplitude, code.length);
  };
  const auto putValue = [&](const HuffmanCodes& codes, int run, int value) {
    const Amplitude amplitude = kAmplitudes[value + kMaxValue];
    put(codes.symbols[run << 4 | amplitude.size], amplitude.bits);
  };

  putValue(dc, 0, block.coefficients[0] - predictor);
  predictor = block.coefficients[0];

  int previous = 0;
  for (u64 rest = block.nonZero & ~u64{1}; rest != 0; rest &= rest - 1) {
    const int k = std::countr_zero(rest);
    int run = k - previous - 1;
    for (; run > 15; run -= 16) put(ac.symbols[0xF0], 0);
    putValue(ac, run, block.coefficients[k]);
    previous = k;
  }
  if (previous < 63) put(ac.symbols[0x00], 0);
  return missing >= 0;
}

}  // namespace jpeg
