#pragma once

#include "support/byte_order.h"

namespace jpeg {

// Packs the bits of entropy-coded data into bytes, the most significant first, and puts a 0x00
// behind every 0xFF, which would otherwise read as a marker. It writes where it is told and checks
// no end: the caller gives it room for twice the bits it puts.
class JpegBitWriter {
 public:
  // Motion-JPEG B has no markers and wants no such escape.
  explicit JpegBitWriter(bool escape) : escape_(escape) {}

  void WriteTo(u8* next) { next_ = next; }
  u8* Next() const { return next_; }

  // Appends length bits, 1 to 31; bits has none set above them.
  [[gnu::always_inline]] void Put(u32 bits, int length) {
    free_ -= length;
    if (free_ < 0) [[unlikely]] {
      const u64 word = pending_ << (length + free_) | bits >> -free_;
      // Each byte of 0xFF keeps its top bit in this; a few others may.
      const bool mayEscape = word & ~(word + 0x0101010101010101) & 0x8080808080808080;
      if (mayEscape && escape_) {
        next_ = WriteEscaped(word, next_);
      } else {
        StoreBig(next_, word);
        next_ += 8;
      }
      free_ += 64;
      pending_ = bits;  // those written leave at the top
    } else {
      pending_ = pending_ << length | bits;
    }
  }

  // Fills the last byte with ones and writes all that is pending.
  void AlignToByte() {
    const int padding = free_ & 7;
    if (padding > 0) Put((1u << padding) - 1, padding);
    for (; free_ < 64; free_ += 8) {
      const u8 byte = static_cast<u8>(pending_ >> (56 - free_));
      *next_++ = byte;
      if (escape_ && byte == 0xFF) *next_++ = 0;
    }
  }

 private:
  [[gnu::noinline]] static u8* WriteEscaped(u64 word, u8* next) {
    for (int shift = 56; shift >= 0; shift -= 8) {
      const u8 byte = static_cast<u8>(word >> shift);
      next[0] = byte;
      next[1] = 0;
      next += byte == 0xFF ? 2 : 1;
    }
    return next;
  }

  u8* next_ = nullptr;
  u64 pending_ = 0;
  int free_ = 64;  // bits of pending_ that are not in use
  bool escape_;
};

}  // namespace jpeg
