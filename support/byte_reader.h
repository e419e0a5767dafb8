#pragma once

#include <span>

#include "support/byte_order.h"

// Reads bytes that came from outside. A read past the end answers zeros and makes the reader fail
// for good, so that a parser may read a whole record and ask Ok() once, before it uses any of it.
class ByteReader {
 public:
  explicit ByteReader(std::span<const u8> bytes) : bytes_(bytes) {}

  bool Ok() const { return ok_; }
  bool AtEnd() const { return position_ == bytes_.size(); }
  std::size_t Position() const { return position_; }
  std::size_t Remaining() const { return bytes_.size() - position_; }

  template <std::integral T>
  T Big() {
    const std::span<const u8> from = Take(sizeof(T));
    return from.empty() ? T{0} : LoadBig<T>(from.data());
  }

  template <std::integral T>
  T Little() {
    const std::span<const u8> from = Take(sizeof(T));
    return from.empty() ? T{0} : LoadLittle<T>(from.data());
  }

  // The next count bytes, or an empty span when fewer remain.
  std::span<const u8> Take(std::size_t count) {
    if (!ok_ || count > Remaining()) {
      ok_ = false;
      return {};
    }
    const std::span<const u8> taken = bytes_.subspan(position_, count);
    position_ += count;
    return taken;
  }

  void Skip(std::size_t count) { Take(count); }

  void Seek(std::size_t position) {
    if (position > bytes_.size())
      ok_ = false;
    else
      position_ = position;
  }

 private:
  std::span<const u8> bytes_;
  std::size_t position_ = 0;
  bool ok_ = true;
};
