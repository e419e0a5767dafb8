#pragma once

#include <algorithm>
#include <span>

#include "support/byte_order.h"

// Writes into a buffer of fixed size. A write that does not fit whole writes nothing and makes the
// writer fail for good, so that a caller may write a whole record and ask Ok() once.
class ByteWriter {
 public:
  explicit ByteWriter(std::span<u8> buffer) : buffer_(buffer) {}

  bool Ok() const { return ok_; }
  std::size_t Position() const { return position_; }
  std::size_t Remaining() const { return buffer_.size() - position_; }
  std::span<u8> Written() const { return buffer_.first(position_); }

  // The bytes still free, for a producer that finds out its size as it writes; Reserve() takes what
  // it used.
  std::span<u8> Rest() const { return buffer_.subspan(position_); }

  template <std::integral T>
  void Big(T value) {
    const std::span<u8> to = Reserve(sizeof(T));
    if (!to.empty()) StoreBig(to.data(), value);
  }

  template <std::integral T>
  void Little(T value) {
    const std::span<u8> to = Reserve(sizeof(T));
    if (!to.empty()) StoreLittle(to.data(), value);
  }

  void Bytes(std::span<const u8> bytes) {
    const std::span<u8> to = Reserve(bytes.size());
    if (!to.empty()) std::copy(bytes.begin(), bytes.end(), to.begin());
  }

  void Fill(std::size_t count, u8 value) {
    const std::span<u8> to = Reserve(count);
    std::fill(to.begin(), to.end(), value);
  }

  // The next count bytes for the caller to fill in, now or later; empty when they do not fit.
  std::span<u8> Reserve(std::size_t count) {
    if (!ok_ || count > Remaining()) {
      ok_ = false;
      return {};
    }
    const std::span<u8> reserved = buffer_.subspan(position_, count);
    position_ += count;
    return reserved;
  }

 private:
  std::span<u8> buffer_;
  std::size_t position_ = 0;
  bool ok_ = true;
};
