#pragma once

#include <optional>
#include <vector>

#include "standin/images/frame_decompressor.h"
#include "standin/movies/media.h"

// The pictures of a video media. It keeps its place: the next frame costs one decode, and a jump
// starts at the key frame before it.
class TrackDecoder {
 public:
  // The sample exists.
  Status MoveTo(const MediaRecord& media, i64 sample);
  // After a move that succeeded; null while no frame has drawn anything.
  const PixMap* Picture() const { return decompressor_ ? decompressor_->Picture() : nullptr; }

 private:
  static constexpr i64 kNone = -1;

  Status Decode(const MediaRecord& media, i64 sample);

  std::vector<u8> description_;  // that the decompressor was opened with
  std::optional<FrameDecompressor> decompressor_;
  std::vector<u8> frame_;  // the picture of an uncompressed one lies in here
  i64 shown_ = kNone;
};
