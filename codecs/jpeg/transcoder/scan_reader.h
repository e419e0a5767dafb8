#pragma once

#include <array>
#include <span>
#include <vector>

#include "codecs/jpeg/huffman_codes.h"
#include "support/byte_order.h"

namespace jpeg {

// Reads the bits of entropy-coded data from which the stuffed bytes are gone.
class ScanBitReader {
 public:
  explicit ScanBitReader(std::span<const u8> bytes) : bytes_(bytes) { Refill(); }

  // The next 32 bits; those past the end are 0.
  u32 Peek() const { return static_cast<u32>(window_ >> 32); }

  void Skip(unsigned count) {  // 32 at most
    window_ <<= count;
    filled_ -= count;
    Refill();
  }

  std::size_t Position() const { return next_ * 8 - filled_; }
  bool Overrun() const { return Position() > bytes_.size() * 8; }

 private:
  void Refill() {
    if (next_ + 8 <= bytes_.size()) {
      // The bits below filled_ are right too; the next refill brings them once more.
      window_ |= LoadBig<u64>(&bytes_[next_]) >> filled_;
      next_ += (63 - filled_) / 8;
      filled_ |= 56;
      return;
    }
    for (; filled_ <= 56; filled_ += 8, ++next_)
      if (next_ < bytes_.size()) window_ |= u64{bytes_[next_]} << (56 - filled_);
  }

  std::span<const u8> bytes_;
  std::size_t next_ = 0;  // first byte that filled_ does not count
  u64 window_ = 0;        // the next bits, from the top
  unsigned filled_ = 0;   // 56 to 64 between calls
};

// Finds the symbol whose code comes next in a scan.
class HuffmanDecoder {
 public:
  struct Symbol {
    u8 codeLength = 0;  // in bits; 0 = no such code
    u8 value = 0;
  };

  void Build(const HuffmanCodes& codes);

  // The code at the top of the next 32 bits.
  Symbol Decode(u32 bits) const {
    const Symbol found = short_[bits >> (32 - kShort)];
    if (found.codeLength != 0) return found;
    return long_[(bits >> 16) - firstLong_];
  }

 private:
  static constexpr unsigned kShort = 10;

  std::array<Symbol, 1 << kShort> short_{};  // by the next kShort bits
  std::vector<Symbol> long_;                 // by the next 16 bits, from the first longer code on
  u32 firstLong_ = 0;
};

}  // namespace jpeg
