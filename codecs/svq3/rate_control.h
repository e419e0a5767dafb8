#pragma once

#include <optional>

#include "codecs/macroblocks/frame_request.h"
#include "codecs/svq3/quantiser_tables.h"

// Which frames are skipped, and the quantisers of the others. Amounts are in bits.
namespace svq3 {

using macroblocks::RateRequest;

struct MacroblockRate {
  int quantiser;
  int bitWeight;  // for the motion search
};

// The quantisers of a predicted picture.
struct PicturePlan {
  int quantiser = 0;
  i64 target = 0;  // 0: all macroblocks get that quantiser
  i64 excess = 0;  // of earlier pictures over their targets

  bool Adaptive() const { return target != 0; }
  // For macroblock `index` of `count`, after those before it have spent so much.
  MacroblockRate At(int index, int count, i64 spent, int finest) const;
};

struct PictureAccount {
  i64 bits = 0, macroblockBits = 0;  // with and without the slices' headers
  f64 meanQuantiser = 0;             // as a decoder holds it
  int lastQuantiser = 0;
};

struct SizeRange {
  i64 least = 0, most = INT64_MAX;
};

// Codes a key picture again until its size is in the range.
class KeySizeSearch {
 public:
  KeySizeSearch(SizeRange range, int finest) : range_(range), finest_(finest) {}

  // The quantiser to try next, if any.
  std::optional<int> After(int quantiser, i64 bits);

 private:
  SizeRange range_;
  int finest_, step_ = 0;
  bool done_ = false;
};

// Once predicted pictures are a second of the data rate behind, only every second frame is coded,
// and fewer and fewer while that does not help.
class FrameSkipper {
 public:
  // The share is what the data rate gives a frame.
  bool Skips(i64 frameNumber, i64 share, f32 framesPerSecond);
  void Credit(i64 bits) { credit_ += bits; }

 private:
  i64 credit_ = 0;
  int period_ = 2;     // one in so many is coded
  int countdown_ = 0;  // frames to skip before the period is looked at again
};

// A small value: an attempt at a frame works on a copy. A frame that is not skipped calls
// BeginFrame, then the pair for its kind of picture.
class RateControl {
 public:
  // The picture's size in whole macroblocks.
  RateControl(int width, int height) : width_(width), height_(height) {}

  // Skipped ones count.
  i64 FramesDone() const { return frames_; }

  // Changes nothing when it answers false.
  bool SkipsFrame(const RateRequest& request);
  void BeginFrame(const RateRequest& request, bool isKey);

  PicturePlan PlanPredicted() const;
  void EndPredicted(const PicturePlan& plan, const PictureAccount& account);

  int BeginKey();
  SizeRange KeySizes() const;
  void EndKey(const PictureAccount& account);

  // For a key picture in place of a predicted one.
  int BeginCut();
  SizeRange CutSizes() const;
  void EndCut(const PictureAccount& account);

 private:
  bool Limited() const { return request_.dataRate > 0; }
  int FirstQuantiser() const;
  void AverageKeyQuantiser(int quantiser);
  void AccountForKey(const PictureAccount& account, i64 mostRepayments);

  int width_, height_;
  RateRequest request_;
  i64 frames_ = 0;
  FrameSkipper skipper_;

  i64 share_ = 0;      // of this frame in the data rate
  i64 excess_ = 0;     // of the predicted pictures over their targets
  i64 debt_ = 0;       // of the key pictures over their shares
  i64 repayment_ = 0;  // which each predicted picture's target is lowered by while there is debt

  int quantiser_ = 0;                // of this frame, until its picture has brought its own
  int usual_ = 0, usualBefore_ = 0;  // quantiser of predicted pictures, now and a picture ago
  bool afterKey_ = false;
  i64 keyQuantiser_ = 0, keyFrames_ = 0;  // the average, and over how many
};

}  // namespace svq3
