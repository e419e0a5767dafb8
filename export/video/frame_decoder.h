#pragma once

#include <functional>
#include <list>
#include <vector>

#include "export/video/buffer_filter.h"
#include "export/video/session_options.h"

namespace exporting {

// A frame on its way to a compression session.
struct TimedFrame {
  i64 time, duration;
  bool isKey;  // at the source's wish
  bool isDifference = false;
  bool isOnTheWay = false;  // only decoded, for those that build on it
  bool isDamaged = false;
};

// Compressed frames of one description as pixel buffers, through a decompression session.
class FrameDecoder {
 public:
  // Gets each buffer, in this call or a later one, and retains it if it wants to keep it.
  using Receiver = std::function<Status(PixelBuffer buffer, const TimedFrame& frame)>;

  FrameDecoder(i32 timeScale, Receiver receiver)
      : timeScale_(timeScale), receiver_(std::move(receiver)) {}
  FrameDecoder(const FrameDecoder&) = delete;

  Status Begin(const VideoSettings& video, ImageDescHandle description, KWDictionary attributes);

  // These two also answer the first failure of the receiver.
  Status Decode(std::span<const u8> data, const TimedFrame& frame);
  // The receiver gets the last difference frame once more, for another time.
  Status Repeat(const TimedFrame& frame);
  Status Flush();

 private:
  struct Pending {
    std::vector<u8> bytes;
    TimedFrame frame;
  };

  static void Decoded(void* decoder, Status status, u32 flags, PixelBuffer buffer, i64 time,
                      i64 duration, u32 validTimes, void* pending);
  void Forget(const Pending* pending);

  const i32 timeScale_;
  const Receiver receiver_;
  Status failure_ = kSuccess;
  OwnedHandle trailer_;  // what the decompressor wants behind every frame
  std::list<Pending> pending_;
  OwnedPixelBuffer lastDifference_;
  bool lastIsDamaged_ = false;
  Owned<DecompressionSession, HostDecompressionSessionRelease> session_;
};

}  // namespace exporting
