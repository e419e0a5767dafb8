#pragma once

#include <span>

#include "support/byte_order.h"

// Writes bits, the most significant first, into a buffer of fixed size. Bits that do not fit are
// dropped and make the writer fail for good. Formats that escape bytes or whose inner loop decides
// their speed keep a writer of their own.
class BitWriter {
 public:
  explicit BitWriter(std::span<u8> buffer) : buffer_(buffer) {}

  // Writes the low count bits of value; count is at most 32.
  void Put(u32 value, unsigned count) {
    pending_ = pending_ << count | (value & ((u64{1} << count) - 1));
    pendingCount_ += count;
    while (pendingCount_ >= 8) {
      pendingCount_ -= 8;
      PutByte(static_cast<u8>(pending_ >> pendingCount_));
    }
  }

  // Fills the last byte with zero bits.
  void AlignToByte() {
    if (pendingCount_ > 0) Put(0, 8 - pendingCount_);
  }

  bool Ok() const { return ok_; }
  std::size_t BitPosition() const { return position_ * 8 + pendingCount_; }
  std::span<u8> Written() const { return buffer_.first(position_); }  // whole bytes only

 private:
  void PutByte(u8 byte) {
    if (position_ < buffer_.size())
      buffer_[position_++] = byte;
    else
      ok_ = false;
  }

  std::span<u8> buffer_;
  std::size_t position_ = 0;
  u64 pending_ = 0;
  unsigned pendingCount_ = 0;
  bool ok_ = true;
};
