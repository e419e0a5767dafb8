#pragma once

#include "support/byte_writer.h"
#include "support/status.h"

// The host's procedure that takes a frame's data piece by piece. With null for data it goes on at
// byte count of the frame. Any other answer than 0 stops the work.
struct DataFlusher {
  Status (*proc)(void* data, i32 count, void* refCon) = nullptr;  // none: all stays in the buffer
  void* refCon = nullptr;

  // Both answer the procedure's own status.
  Status HandOn(std::span<u8> bytes) const { return Call(bytes.data(), bytes.size()); }
  Status GoTo(std::size_t position) const { return Call(nullptr, position); }

 private:
  Status Call(u8* data, std::size_t count) const {
    return proc ? proc(data, static_cast<i32>(count), refCon) : kSuccess;
  }
};

// Where an encoder's frame goes: the caller's buffer. With a flusher its contents are handed on
// whenever it is full, so that it may be smaller than the frame. Once something could not be
// written or was refused, nothing is written any more, so that an encoder may ask Result() once.
class FrameOutput {
 public:
  FrameOutput() = default;  // has room for nothing

  // Goes on behind the bytes that earlier bands of the frame have written, and flushed if they
  // could.
  FrameOutput(std::span<u8> buffer, DataFlusher flusher, u32 earlierBytes = 0)
      : buffer_(buffer), flusher_(flusher) {
    if (!flusher.proc) writer_.Reserve(earlierBytes);
    ok_ = writer_.Ok();
    notInBuffer_ = earlierBytes - static_cast<u32>(writer_.Position());
  }

  // For a later band, whose caller may bring another procedure. Where there is one, the buffer has
  // to be flushed before; else it still holds what was written.
  void GoOnIn(std::span<u8> buffer, DataFlusher flusher) {
    const bool ok = ok_;
    *this = FrameOutput(buffer, flusher, Total());
    ok_ = ok_ && ok;
  }

  Status Result() const { return ok_ ? kSuccess : kBufferTooSmall; }
  u32 Total() const { return notInBuffer_ + static_cast<u32>(writer_.Position()); }

  void Bytes(std::span<const u8> bytes) {
    while (ok_ && bytes.size() > writer_.Remaining()) {
      ok_ = flusher_.proc && !buffer_.empty();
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

  // For a piece that is built in place: write it into Room(), then have it taken. It must fit
  // whole.
  ByteWriter Room() const { return ByteWriter(ok_ ? writer_.Rest() : std::span<u8>()); }
  void Take(const ByteWriter& piece) {
    ok_ = ok_ && piece.Ok();
    if (ok_) writer_.Reserve(piece.Position());
  }

  // Hands on what the buffer holds and answers the procedure's own status.
  Status Flush() {
    if (!ok_ || !flusher_.proc) return kSuccess;
    const Status status = flusher_.HandOn(writer_.Written());
    ok_ = status == kSuccess;
    notInBuffer_ = Total();
    writer_ = ByteWriter(buffer_);
    return status;
  }

  // Replaces the frame's first bytes, for a header that tells what is known last.
  void RewriteHeader(std::span<const u8> header) {
    if (writer_.Position() > 0) Flush();
    ok_ = ok_ && header.size() <= buffer_.size() && flusher_.GoTo(0) == kSuccess;
    if (!ok_) return;
    std::ranges::copy(header, buffer_.begin());
    ok_ = flusher_.HandOn(buffer_.first(header.size())) == kSuccess &&
          flusher_.GoTo(Total()) == kSuccess;
  }

 private:
  std::span<u8> buffer_;
  ByteWriter writer_{buffer_};
  DataFlusher flusher_;
  u32 notInBuffer_ = 0;
  bool ok_ = true;
};
