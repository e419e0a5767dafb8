#pragma once

#include <algorithm>
#include <span>

#include "support/status.h"

// The host's procedure that fetches a frame's data piece by piece. It makes bytesWanted bytes from
// *data on available and may move *data to where they are now. Any other answer than 0 stops the
// work.
struct DataLoader {
  Status (*proc)(u8** data, i32 bytesWanted, void* refCon);  // none: the whole frame is in memory
  void* refCon;
};

// The place in a frame's data that a decoder has reached, and how far it may read from there. A
// decoder loads what it is going to read, reads it from Ready() and skips it. It never asks for
// bytes past the frame's end. A plain value: it lives in records that the host clears and keeps
// from band to band.
class FrameData {
 public:
  FrameData() = default;
  FrameData(u8* data, std::size_t size, DataLoader loader = {})
      : data_(data), remaining_(size), ready_(loader.proc ? 0 : size), loader_(loader) {}

  // A later band of the frame may bring another procedure, or none.
  void LoadWith(DataLoader loader) { *this = FrameData(data_, remaining_, loader); }

  // Makes the next count bytes readable, or all that remain when they are fewer. Answers the
  // loader's status.
  Status Load(std::size_t count) {
    count = std::min(count, remaining_);
    if (count <= ready_) return kSuccess;
    const Status status = loader_.proc(&data_, static_cast<i32>(count), loader_.refCon);
    if (status == kSuccess) ready_ = count;
    return status;
  }

  std::span<const u8> Ready() const { return {data_, ready_}; }

  // Moves past bytes that are ready.
  void Skip(std::size_t count) {
    count = std::min(count, ready_);
    data_ += count;
    ready_ -= count;
    remaining_ -= count;
  }

  std::size_t Remaining() const { return remaining_; }
  u8* Position() const { return data_; }

 private:
  u8* data_;
  std::size_t remaining_;
  std::size_t ready_;
  DataLoader loader_;
};
