#pragma once

#include "codecs/jpeg/transcoder/scan_reader.h"

namespace jpeg {

// Passes over the AC values of blocks, with one look-up for all whose codes lie in the next bits.
class AcSkipper {
 public:
  explicit AcSkipper(const HuffmanCodes& codes);

  // A block of each of two scans: every look-up waits for the one before it, so two chains take
  // hardly longer than one. False at a code that the table lacks.
  bool SkipBlocks(ScanBitReader& first, ScanBitReader& second) const {
    for (int k = 1, l = 1; (k < 64) | (l < 64);)
      if (!Step(first, k) || !Step(second, l)) return false;
    return true;
  }

 private:
  static constexpr unsigned kWindow = 12;

  struct alignas(4) Stride {
    u8 bits = 0;
    u8 coefficients = 0;  // that it passes; the end of a block passes 64
    u8 beforeLast = 64;   // of these, before its last value: that must still be the block's
  };

  // Does nothing, without a branch, once the block's next coefficient is behind its end.
  bool Step(ScanBitReader& reader, int& next) const {
    const int going = -int{next < 64};
    Stride stride = strides_[reader.Peek() >> (32 - kWindow)];
    if (((next + stride.beforeLast) & going) >= 64) [[unlikely]] {
      stride = One(reader.Peek());
      if (stride.bits == 0) return false;
    }
    reader.Skip(stride.bits & going);
    next += stride.coefficients;
    return true;
  }

  Stride One(u32 bits) const {
    const HuffmanDecoder::Symbol symbol = decoder_.Decode(bits);
    if (symbol.codeLength == 0) return {};
    const int zeros = symbol.value >> 4, size = symbol.value & 15;
    return {u8(symbol.codeLength + size), u8(size == 0 && zeros != 15 ? 64 : zeros + 1), 0};
  }

  HuffmanDecoder decoder_;
  std::array<Stride, 1 << kWindow> strides_;  // by the next bits
};

}  // namespace jpeg
