#pragma once

#include <algorithm>
#include <span>

#include "support/byte_order.h"

struct BitCode {
  u32 bits = 0;    // none is set above the length
  u32 length = 0;  // at most 32

  constexpr BitCode Then(BitCode next) const {
    return {bits << next.length | next.bits, length + next.length};
  }
  bool operator==(const BitCode&) const = default;
};

// Writes bits, the most significant first, into a buffer of fixed size. Bits that do not fit are
// counted but dropped, and make the writer fail for good. It stores whole words, so up to 8 bytes
// of the buffer behind those written do not keep what they held. An inner loop works on a local
// copy of the writer, which then stays in registers. Formats that escape bytes have a writer of
// their own.
class BitWriter {
 public:
  explicit BitWriter(std::span<u8> buffer) : buffer_(buffer) {}

  // Writes the low count bits of value; count is at most 32.
  void Put(u32 value, unsigned count) {
    Put({static_cast<u32>(value & ((u64{1} << count) - 1)), count});
  }

  [[gnu::always_inline]] void Put(BitCode code) {
    pending_ = pending_ << code.length | code.bits;
    pendingCount_ += code.length;
    const u64 word = pending_ << (-pendingCount_ & 63);
    if (position_ + sizeof word <= buffer_.size()) [[likely]]
      StoreBig(&buffer_[position_], word);
    else
      StoreNearTheEnd(buffer_, position_, word);
    position_ += pendingCount_ / 8;
    pendingCount_ %= 8;
  }

  // Fills the last byte with zero bits.
  void AlignToByte() {
    if (pendingCount_ > 0) Put(0, 8 - pendingCount_);
  }

  bool Ok() const { return position_ <= buffer_.size(); }
  std::size_t BitPosition() const { return position_ * 8 + pendingCount_; }
  // Whole bytes only.
  std::span<u8> Written() const { return buffer_.first(std::min(position_, buffer_.size())); }

 private:
  [[gnu::noinline]] static void StoreNearTheEnd(std::span<u8> buffer, std::size_t at, u64 word) {
    for (; at < buffer.size(); ++at, word <<= 8) buffer[at] = static_cast<u8>(word >> 56);
  }

  std::span<u8> buffer_;
  std::size_t position_ = 0;
  u64 pending_ = 0;
  unsigned pendingCount_ = 0;
};
