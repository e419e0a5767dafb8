#pragma once

#include "support/byte_writer.h"
#include "support/status.h"

namespace jpeg {

// Takes count bytes of output; any answer but 0 stops the work.
struct FlushRecord {
  Status (*procedure)(void* data, i32 count, void* reference) = nullptr;
  void* reference = nullptr;
};

// The caller's buffer. With a flush procedure its contents are handed on whenever it is full, so
// that it may be smaller than the frame. Once something could not be written, nothing is any more.
class ChunkedOutput {
 public:
  ChunkedOutput() = default;  // has room for nothing
  ChunkedOutput(std::span<u8> buffer, const FlushRecord& flush)
      : buffer_(buffer), writer_(buffer), flush_(flush) {}

  Status Result() const { return ok_ ? kSuccess : kBufferTooSmall; }
  u32 Total() const { return handedOn_ + static_cast<u32>(writer_.Position()); }

  void Bytes(std::span<const u8> bytes) {
    while (ok_ && bytes.size() > writer_.Remaining()) {
      ok_ = flush_.procedure && !buffer_.empty();
      if (!ok_) return;
      const std::size_t fitting = writer_.Remaining();
      writer_.Bytes(bytes.first(fitting));
      bytes = bytes.subspan(fitting);
      Flush();
    }
    if (ok_) writer_.Bytes(bytes);
  }

  template <std::integral T>
  void Big(T value) {
    u8 bytes[sizeof value];
    StoreBig(bytes, value);
    Bytes(bytes);
  }

  void Fill(int count, u8 value) {
    for (; count > 0; --count) Big(value);
  }

  // Hands on what the buffer holds and answers the procedure's own status.
  Status Flush() {
    if (!ok_ || !flush_.procedure) return kSuccess;
    const i32 count = static_cast<i32>(writer_.Position());
    const Status status = flush_.procedure(buffer_.data(), count, flush_.reference);
    ok_ = status == kSuccess;
    handedOn_ += count;
    writer_ = ByteWriter(buffer_);
    return status;
  }

 private:
  std::span<u8> buffer_;
  ByteWriter writer_{buffer_};
  FlushRecord flush_;
  u32 handedOn_ = 0;
  bool ok_ = true;
};

}  // namespace jpeg
