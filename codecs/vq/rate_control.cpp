/*
 * Sets the byte budget of a frame, from a quality or from a data rate, and carries quality and
 * change from frame to frame. FrameBudget keeps no state; RateMemory does, and expects one Note
 * call for each coded frame, since its count and average depend on their order.
 */
#include "codecs/vq/rate_control.h"

#include <algorithm>

namespace vq {
namespace {

// From a byte for each block and one codebook at quality 0, towards all blocks in detail and two.
i64 BudgetOfQuality(u32 quality, i64 pixels, FrameType type) {
  const i64 least = (pixels >> 4) + 1536, most = (pixels >> 6) + (pixels >> 2) + 3072;
  const i64 budget = least + (most - least) * quality / 1152;
  return type == kInterFrame ? budget * 70 / 100 : budget;
}

i64 BudgetOfRate(const DataRate& rate, i64 pixels, FrameType type) {
  // Rounded down to a multiple of 1024; the remainder joins the excess below.
  const i64 wholeKilobytes = rate.bytesPerSecond & ~1023;
  const i64 share = wholeKilobytes * rate.frameDuration / 1000;
  const i64 budget = rate.firstFrame          ? std::max(pixels >> 2, 3 * share)
                     : type == kInterFrame    ? share * 90 / 100
                     : rate.keyFrameRate == 1 ? share
                                              : share * 250 / 100;
  // A frame pays off a fifth of what would be too much with it.
  const i64 excess = i64{rate.bytesPerSecond} + rate.overrun - wholeKilobytes + budget;
  // At 102400 bytes a second, no overrun and a budget of 9216, this takes off 1843.
  return budget - std::max<i64>(excess / 5, 0);
}

}  // namespace

i32 FrameBudget(const SizeWish& wish, i64 pixels, FrameType type) {
  const i64 budget = wish.rate ? BudgetOfRate(*wish.rate, pixels, type)
                               : BudgetOfQuality(wish.quality, pixels, type);
  return static_cast<i32>(std::clamp<i64>(budget, 1024, INT32_MAX));
}

Qualities RateMemory::StartOf(FrameType type, const SizeWish& wish) const {
  const bool goesOn = type == kKeyFrame && wish.rate && !wish.rate->firstFrame && interFrames_ > 0;
  return {.spatial = goesOn ? spatialQuality_ : kBestQuality};
}

void RateMemory::NoteKeyFrame(int spatialQuality) {
  spatialQuality_ = spatialQuality;
  interFrames_ = 0;
}

bool RateMemory::NoteInterFrame(int spatialQuality, i64 changePerPixel, const SizeWish& wish) {
  constexpr i64 kUsualKeyFrameRate = 24, kCut = 200;
  const i64 period =
      wish.rate && wish.rate->keyFrameRate != 0 ? wish.rate->keyFrameRate : kUsualKeyFrameRate;
  // The first inter frame has nothing to compare with, so its leap is 0.
  const i64 leap = changePerPixel - changePerPixel_.value_or(changePerPixel);
  // Must come before the fields below change. With a period of 24 and 12 inter frames so far, a
  // leap of 201 gives (24 * 201 + 12) / 24 = 201, above the limit; a leap of 200 gives just 200.
  const bool cut = ((interFrames_ + period / 2) * leap + period / 2) / period > kCut;
  spatialQuality_ = (spatialQuality_ + spatialQuality) >> 1;
  changePerPixel_ = changePerPixel;
  ++interFrames_;
  return cut;
}

}  // namespace vq
