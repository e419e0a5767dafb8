#pragma once

#include "codecs/macroblocks/source_pixels.h"
#include "codecs/svq1/frame_syntax.h"
#include "codecs/svq1/plane_coder.h"
#include "codecs/svq1/scene_cuts.h"
#include "support/status.h"

// The road of a frame: source_planes.h converts it, motion_search.h matches each plane with the
// last, and scene_cuts.h may make a key frame of it. Between the header and the trailer of
// frame_syntax.h, plane_coder.h gives each macroblock a type and has tree_coder.h code what its
// prediction leaves, at the scale that rate_control.h names.
namespace svq1 {

struct FrameRequest {
  macroblocks::SourcePixels source = {};  // of the sequence's size, and not RGB of 16 bits
  RateRequest rate = {};                  // its key-frame rate places key frames
  bool forcesKeyFrame = false;
};

struct EncodedFrame {
  std::size_t size = 0;  // 0: it was dropped
  u8 similarity = 0;     // to the frame before: 0 for key frames alone, 255 when nothing changed
};

// Room in which every frame fits.
i64 LargestFrame(int width, int height);

// One sequence. It takes all its memory when it is made.
class Encoder {
 public:
  // Width and height are 1 to kLargestSize.
  Encoder(int width, int height, std::optional<u16> sequenceWord = {});

  // After a failure, kBufferTooSmall above all, the sequence is as it was before.
  Status Encode(const FrameRequest& request, const Settings& settings, std::span<u8> destination,
                EncodedFrame& encoded);

  // What a decoder shows of the frame that was just delivered, in whole macroblocks.
  macroblocks::ConstPlane Shown(int plane) const { return planes_[plane].Picture(history_.shown); }

 private:
  // All that a frame hands on to the next. A frame works on a copy.
  struct History {
    RateControl rate;
    SceneCuts cuts = {};
    RefreshCycle refresh = {};
    ByPlane<f32> meanErrors = {};
    i64 frames = 0, framesSinceKey = 0;
    int reference = 0, shown = 0;  // of each plane's two pictures
  };

  class Frame;

  int width_, height_;
  std::optional<u16> sequenceWord_;
  ByPlane<PlaneCoder> planes_;
  History history_;
};

}  // namespace svq1
