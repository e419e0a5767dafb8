#pragma once

#include "codecs/h261/analysis.h"
#include "codecs/macroblocks/frame_request.h"
#include "codecs/macroblocks/quantiser_model.h"
#include "support/status.h"

// The road of a frame: it is converted (macroblocks/source_conversion.h), each macroblock gets its
// prediction (analysis.h, motion_search.h), the picture gets its bits (macroblocks/rate_buffer.h),
// and picture_coder.h goes through the macroblocks: loop_filter.h, macroblocks/residual.h,
// syntax.h.
namespace h261 {

using macroblocks::CodedFrame;
using macroblocks::DataRate;
using macroblocks::FrameKind;
using macroblocks::FrameRequest;
using macroblocks::RateBuffer;

// Without a data rate. Pictures are predicted from an intra one, so that gets a third.
int FixedQuantiser(u32 spatialQuality, bool intra);

// One sequence. It is of fixed size, too large for a stack, and allocates nothing.
class Encoder {
 public:
  explicit Encoder(PictureFormat format) : format_(format) {}
  Encoder(const Encoder&) = delete;

  PictureFormat Format() const { return format_; }

  // A data rate takes the place of the quality. A number below the last makes a key frame.
  // A picture that does not fit is coded again with coarser quantisers. When the coarsest fail, the
  // answer is kBufferTooSmall and the sequence is as it was before.
  Status Encode(const FrameRequest& request, std::span<u8> destination, CodedFrame& coded);

  // What a decoder shows after the last frame, of which there is one.
  ConstPicture Shown() const { return format_.Layout().Over<const u8>(history_.shown->samples); }

 private:
  using PictureMemory = std::array<u8, kCif.Layout().Bytes()>;

  struct Reconstruction {
    alignas(64) PictureMemory samples;
    UpdateCountdowns countdowns;
  };

  // All that a frame hands on to the next. A frame works on a copy.
  struct History {
    i32 frameNumber = 0, lastKeyFrame = 0;
    FrameKind kind = FrameKind::kEmpty;
    const Reconstruction *reference = nullptr, *shown = nullptr;
    RateBuffer buffer;
    macroblocks::QuantiserModel::Parameters learned;
    // Of the last pass over a picture, also one that an empty picture replaced. The next begins
    // with as many zero bits as that had in its last word, and an empty one repeats its GQUANT.
    int leadingZeros = 0, gobQuantiser = 0;
  };

  class FrameCoder;

  PictureFormat format_;
  History history_;
  PicturePlan plan_;
  alignas(64) PictureMemory source_;
  // The two of the history, which a frame that fails must leave alone, and one to work in.
  std::array<Reconstruction, 3> reconstructions_;
};

}  // namespace h261
