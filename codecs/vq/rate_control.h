#pragma once

#include <optional>

#include "codecs/vq/block_decisions.h"

// How many bytes a frame may take, and when the picture has changed too much for an inter frame.
namespace vq {

struct DataRate {
  i32 bytesPerSecond;
  i32 overrun;        // bytes written too much so far; negative: room left
  u32 frameDuration;  // milliseconds
  u32 keyFrameRate;   // frames; 0: not said
  bool firstFrame;
};

struct SizeWish {
  u32 quality = 0;  // counts only without a data rate
  std::optional<DataRate> rate{};
};

// At least 1024 bytes. It is an aim: the coarsest coding of a picture may take more.
i32 FrameBudget(const SizeWish& wish, i64 pixels, FrameType type);

// What one frame learns for the next.
class RateMemory {
 public:
  // A key frame within a data rate begins where the inter frames before it were, so that the
  // picture does not sharpen for a moment.
  Qualities StartOf(FrameType type, const SizeWish& wish) const;

  void NoteKeyFrame(int spatialQuality);

  // Answers whether the change per pixel has leapt so that a key frame is better. The longer the
  // last one is ago, the smaller a leap will do.
  bool NoteInterFrame(int spatialQuality, i64 changePerPixel, const SizeWish& wish);

 private:
  i64 interFrames_ = 0;  // since the last key frame
  int spatialQuality_ = 0;
  std::optional<i64> changePerPixel_;  // of the last inter frame
};

}  // namespace vq
