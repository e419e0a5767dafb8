#pragma once

#include <array>
#include <bit>
#include <span>

#include "codecs/audio/qdm2/code_tables.h"

namespace audio::qdm2 {

// The bits of a sub-packet; they fill each byte from its lowest. Those that no packet could hold
// are only counted, so that Size() tells how much too many they are.
class Payload {
 public:
  void Clear() { whole_ = pending_ = pendingCount_ = 0; }

  void Put(Code code) {
    pending_ |= u64{code.bits} << pendingCount_;
    for (pendingCount_ += code.length; pendingCount_ >= 8; pendingCount_ -= 8, pending_ >>= 8)
      Store(whole_++);
    Store(whole_);
  }

  // A value of any size: its class by the table, then which of that class it is. Four classes hold
  // one value each, the next four two, the next four, and so on.
  void PutByClass(const CodeTable& table, int value) {
    const u32 counted = value + 4;
    const int extraBits = std::bit_width(counted) - 3;
    Put(table.Of(4 * (extraBits - 1) + static_cast<int>(counted >> extraBits)));
    Put({counted & ((1 << extraBits) - 1), extraBits});
  }

  // In bytes, the last filled with zeros.
  int Size() const { return whole_ + (pendingCount_ > 0); }
  std::span<const u8> Bytes() const {
    return std::span(bytes_).first(std::min(Size(), kMostPacketBytes));
  }

 private:
  void Store(int at) {
    if (at < kMostPacketBytes) bytes_[at] = static_cast<u8>(pending_);
  }

  std::array<u8, kMostPacketBytes> bytes_;
  int whole_ = 0;
  u64 pending_ = 0;
  int pendingCount_ = 0;
};

}  // namespace audio::qdm2
