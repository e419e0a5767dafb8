#pragma once

#include "codecs/h263/buffer_model.h"
#include "codecs/h263/picture_coder.h"
#include "codecs/h263/refresh.h"
#include "codecs/h263/thorough_search.h"
#include "codecs/h263/timing_model.h"
#include "codecs/macroblocks/frame_request.h"
#include "support/status.h"

// The road of a frame: it is converted (macroblocks/source_conversion.h), analysis.h makes a plan.h
// of it with thorough_search.h or fast_search.h, the quantisers come from quantiser_maps.h and, for
// a data rate, timing_model.h or buffer_model.h, and picture_coder.h goes through the macroblocks:
// macroblocks/residual.h, syntax.h.
namespace h263 {

using macroblocks::CodedFrame;
using macroblocks::FrameKind;
using macroblocks::FrameRequest;

constexpr Status kSourceTooLarge = kDamagedData;

// What a key-frame rate stands for: key frames, or the period in which each macroblock is intra.
enum class Refresh { kByKeyFrames, kGradual };

// One sequence. It is of fixed size, too large for a stack, and allocates nothing.
class Encoder {
 public:
  // The key-frame rate is the one to be expected, 0 when that is not known.
  explicit Encoder(PictureFormat format, u32 keyFrameRate = 0);
  Encoder(const Encoder&) = delete;

  PictureFormat Format() const { return format_; }

  // A picture that does not fit is coded again with coarser quantisers; when the coarsest fail, the
  // answer is kBufferTooSmall. After any failure the sequence is as it was before.
  Status Encode(const FrameRequest& request, Refresh refresh, std::span<u8> destination,
                CodedFrame& coded);

  // What a decoder shows after the last frame, of which there is one.
  ConstPicture Shown() const { return format_.Layout().Over<const u8>(*afterLast_.shown); }

 private:
  // All that a frame hands on to the next. A frame works on a copy.
  struct History {
    BufferModel buffer;
    TimingModel timing = {};
    RefreshCounters refresh = {};
    const PictureMemory* shown = nullptr;
    FrameKind kind = FrameKind::kEmpty;
    i32 frameNumber = 0, lastKeyFrame = 0;
    u64 milliseconds = 0;  // when the next frame begins
    u32 temporalReference = 0;
  };

  class FrameCoder;

  PictureFormat format_;
  // A frame that takes the last one's place begins with the first.
  History beforeLast_, afterLast_;
  PictureMemory source_;
  // The two of the histories, and one to work in.
  std::array<PictureMemory, 3> reconstructions_;
  ReferencePicture::Memory halfPositions_;
  ThoroughSearch::Memory searchMemory_;
  TransformedPicture transformed_;
};

}  // namespace h263
