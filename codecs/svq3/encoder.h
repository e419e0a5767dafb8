#pragma once

#include "codecs/macroblocks/frame_request.h"
#include "codecs/svq3/picture_coder.h"
#include "codecs/svq3/source_planes.h"
#include "support/status.h"

// The road of a frame: rate_control.h skips it or gives it quantisers, source_planes.h converts it,
// and picture_coder.h goes through its macroblocks. Each is predicted (motion_search.h in
// reference_picture.h, or intra_macroblock.h), what remains is coded (residual.h: transform.h,
// level_choice.h), and slice_writer.h takes it (syntax.h).
namespace svq3 {

using macroblocks::CodedFrame;
using macroblocks::FrameKind;

struct FrameRequest {
  Source source = {};     // of the sequence's size
  RateRequest rate = {};  // its key-frame rate places no key frame
  bool forcesKeyFrame = false;
  // These two change the settings, and so hold for later frames too.
  u32 packetSize = 0;  // bytes; 15 or less is none
  bool fast = false;
};

// Room in which a frame always fits, if not at the finest quantisers.
u64 LargestFrame(int width, int height);

// One sequence.
class Encoder {
 public:
  // Width and height are 1 to kLargestSize.
  Encoder(int width, int height, const Settings& settings);

  const SequenceHeader& Header() const { return header_; }

  // A picture that does not fit is coded again with coarser quantisers. When the coarsest fail, the
  // answer is kBadParameter, and sequence and settings are as they were before.
  Status Encode(const FrameRequest& request, Settings& settings, std::span<u8> destination,
                CodedFrame& coded);

  // What a decoder shows after the last frame.
  ConstPicture Shown() const { return layout_.Over<const u8>(pictures_[history_.shown]); }

 private:
  // All that a frame hands on to the next. A frame works on a copy.
  struct History {
    RateControl rate;
    std::vector<u8> searchFailed;
    RefreshCycle refresh = {};
    u8 pictureNumber = 0;
    int shown = 0;  // of the two pictures
  };

  class Attempt;

  SequenceHeader header_;
  macroblocks::PictureLayout layout_;
  History history_;
  BlockMap map_;
  std::vector<u8> source_, pictures_[2], subPelPlanes_;
};

}  // namespace svq3
