#include "codecs/svq1/rate_control.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "codecs/svq1/rate_tables.h"

namespace svq1 {
namespace {

constexpr int kLargestBudget = 65535;
constexpr int kStartUpFrames = 20, kNearlyEven = 100;  // the latter a balance
constexpr int kFewestRepayments = 10, kMostRepayments = 60;
constexpr int kLongFramesPerSecond = 6;
constexpr int kFramesOfRatio = 5, kLumaPerChroma = 16;
constexpr ByPlane<f64> kErrorWeights = {1, 0.95, 0.8};

static_assert(std::size(kRateConstants) == kLastIndex + 1);

int KeyDistance(int keyFrameRate, int least) {
  return keyFrameRate == 0 ? kMostRepayments : std::clamp(keyFrameRate, least, kMostRepayments);
}

}  // namespace

f32 Snapped(f64 value) { return static_cast<f32>(std::floor(value * 32 + 0.5) / 32); }

i64 RateControl::FrameBudget() const {
  return i64{budget_} * std::reduce(macroblocks_.begin(), macroblocks_.end());
}

void RateControl::BeginFrame(const RateRequest& request, const Settings& settings, i64 number,
                             bool isKey) {
  const bool followsKey = isKey_;
  number_ = number;
  isKey_ = isKey;
  keyFrameRate_ = request.keyFrameRate;
  cap_ = settings.capsScale == 1 ? ScaleCap(settings.capIndex) : kNoCap;
  mayDrop_ = settings.capsScale == 1 && settings.dropsFrames == 1;
  frameDebt_ = macroblocksDone_ = 0;
  bits_ = {};
  if (request.dataRate > 0) {
    BeginWithDataRate(request, settings, followsKey);
  } else {
    budget_ = 0;
    largestScale_ = fixedScale_ = ScaleOfQuality(request.quality);
  }
  balanceBeforeFrame_ = balance_;
}

void RateControl::BeginWithDataRate(const RateRequest& request, const Settings& settings,
                                    bool followsKey) {
  const f64 frameBits = 8.0 * request.dataRate / request.framesPerSecond;
  const f64 share = frameBits / std::reduce(macroblocks_.begin(), macroblocks_.end());
  budget_ = static_cast<int>(std::clamp<f64>(share, 1, kLargestBudget));
  const i64 repaid = isKey_ && !followsKey ? 0 : std::min(keyDebt_, repayment_);
  keyDebt_ -= repaid;
  balance_ += repaid - static_cast<i64>(frameBits - static_cast<f64>(FrameBudget()));

  constant_ = kRateConstants[settings.rateQualityIndex];
  lumaOffset_ = std::max<i64>(kStartUpFrames - number_, 0) * constant_ / (budget_ * 10);
  chromaOffset_ = lumaOffset_ / 5;
  // A long frame plans no debt: its own share suffices, and those that would pay may be far
  // shorter.
  isLong_ = request.framesPerSecond <= kLongFramesPerSecond;
  const bool mayOwe = keyFrameRate_ != 1 && !isLong_;
  debtShare_ = mayOwe ? static_cast<f32>(settings.keyDebtPercent * 0.01) : 0;
  largestScale_ = 0;
}

void RateControl::CountHeader(int bits) {
  bits_[kLuma] = bits;
  balance_ += bits;
  Scale(balance_, kLuma);
}

f32 RateControl::BeginPlane(int plane) {
  plane_ = plane;
  runningBalance_ = balance_;
  debtBeforePlane_ = frameDebt_;
  return NextScale();
}

f32 RateControl::Scale(i64 balance, int plane) {
  if (!HasDataRate()) return plane == kLuma ? fixedScale_ : Snapped(ratios_[plane] * fixedScale_);

  const i64 behind = std::max<i64>(balance, 0) + (plane == kLuma ? lumaOffset_ : chromaOffset_);
  if (plane == kLuma && number_ != 0 && balance < kNearlyEven)
    lumaOffset_ = std::max<i64>(lumaOffset_ - constant_ / 100, 0);
  const f32 pressure =
      Snapped(16.0 * static_cast<f64>(behind) / constant_) + Snapped(1.0 / budget_);
  const f32 wanted =
      plane == kLuma ? Snapped(meanErrors_[kLuma] * pressure) : ChromaScale(pressure, plane);
  if (plane == kLuma) isCapped_ = wanted > cap_;
  const f32 scale = std::min(wanted, cap_);
  largestScale_ = std::max(largestScale_, scale);
  return scale;
}

f32 RateControl::ChromaScale(f32 pressure, int plane) const {
  if (cap_ < pressure * meanErrors_[kLuma]) pressure = cap_ / meanErrors_[kLuma];
  if (lumaUse_ == LumaUse::kLittle) pressure *= 2;
  if (lumaUse_ == LumaUse::kMuch) pressure *= 0.6666667f;
  const f32 scale = Snapped(Snapped(kErrorWeights[plane] * meanErrors_[plane]) * pressure);
  return Snapped(scale * ratios_[plane]);
}

// What the frame may owe so far. With the debt before it, that is three quarters of what the frames
// until the next key frame get: more would leave that one no bits but for flat squares.
i64 RateControl::DebtLimit() const {
  const i64 most = (KeyDistance(keyFrameRate_, 2) - 1) * FrameBudget() * 3 / 4 - keyDebt_;
  return std::max<i64>(most, 0) * macroblocksDone_ /
         std::reduce(macroblocks_.begin(), macroblocks_.end());
}

// What a key frame's macroblock spends over its budget becomes debt as far as that is allowed, and
// does not raise the scale. One that stays below its budget takes twice the difference off the
// debt, or turns its sign.
int RateControl::Charged(int bits) {
  if (!isKey_) return bits;
  ++macroblocksDone_;
  const int over = bits - budget_;
  i64 charged = budget_;
  if (over > 0) {
    const i64 allowed = std::clamp<i64>(DebtLimit() - frameDebt_, 0, over);
    charged += std::max<i64>(over - allowed, static_cast<int>((1.0 - debtShare_) * over + 0.5));
  } else if (frameDebt_ >= -over) {
    frameDebt_ += over;
  } else {
    charged = bits + std::exchange(frameDebt_, 0);
  }
  frameDebt_ += bits - charged;
  return static_cast<int>(charged);
}

void RateControl::CountMacroblock(int bits) {
  if (HasDataRate()) runningBalance_ += Charged(bits) - budget_;
}

void RateControl::EndPlane(int bits, f32 meanError) {
  const i64 planeBudget = i64{budget_} * macroblocks_[plane_];
  balance_ += bits - planeBudget - (frameDebt_ - debtBeforePlane_);
  bits_[plane_] += bits;
  frameErrors_[plane_] = meanError;
  if (plane_ != kLuma || isKey_ || !HasDataRate()) return;
  lumaUse_ = 4 * bits_[kLuma] < 3 * planeBudget   ? LumaUse::kLittle
             : 2 * bits_[kLuma] > 3 * planeBudget ? LumaUse::kMuch
                                                  : LumaUse::kAboutItsBudget;
}

bool RateControl::Drops(int paddingBits) {
  if (!mayDrop_ || !isCapped_ || isKey_ || !HasDataRate()) return false;
  Scale(balance_ + paddingBits - droppedCredit_, kLuma);
  if (!isCapped_) balance_ -= std::exchange(droppedCredit_, 0);
  return isCapped_;
}

void RateControl::CountDropped() {
  balance_ = balanceBeforeFrame_;
  droppedCredit_ += FrameBudget();
  ++droppedFrames_;
}

void RateControl::CountDelivered(i64 bits, int estimatedTrailerBits) {
  balance_ += bits - std::reduce(bits_.begin(), bits_.end());
  bits_[kLuma] += estimatedTrailerBits;
  if (!isKey_) AdaptChromaRatios();
  if (!HasDataRate()) {
    balance_ = balanceBeforeFrame_;
  } else if (isKey_) {
    keyDebt_ += frameDebt_;
    // The next frame alone could not pay what it overspends all the same.
    if (isLong_ && keyFrameRate_ != 1 && balance_ > 0) keyDebt_ += std::exchange(balance_, 0);
    repayment_ = keyDebt_ / KeyDistance(keyFrameRate_, kFewestRepayments);
    if (!mayDrop_ || keyFrameRate_ == 1) Settle();
  } else {
    // After black, which leaves no errors, bits would seem to be free.
    for (int plane = 0; plane < kPlanes; ++plane)
      meanErrors_[plane] =
          std::max(Snapped((frameErrors_[plane] + meanErrors_[plane]) * 0.5), 1.0f);
    Settle();
  }
}

// Steers each chroma plane toward as many bits for a sample as the luma has.
void RateControl::AdaptChromaRatios() {
  const i64 phase = (number_ - droppedFrames_) % kFramesOfRatio;
  if (phase == 1) recentBits_ = {};
  for (int plane = 0; plane < kPlanes; ++plane) recentBits_[plane] += bits_[plane];
  if (phase != 0) return;
  for (int plane = kLuma + 1; plane < kPlanes; ++plane) {
    const f32 share = Snapped(static_cast<f64>(recentBits_[plane] * kLumaPerChroma) /
                              static_cast<f64>(recentBits_[kLuma]));
    f32& ratio = ratios_[plane];
    if (share < 0.6) ratio = Snapped(ratio * 0.8333333333333334);
    if (share > 1.4) ratio = Snapped(ratio * 1.2);
    ratio = HasDataRate() ? std::clamp(ratio, 0.1f, 2.0f) : std::clamp(ratio, 0.6f, 1.0f);
  }
}

// Bits that were saved pay the key frames' debt; beyond that, one frame's worth is kept.
void RateControl::Settle() {
  if (balance_ >= 0) return;
  keyDebt_ += std::exchange(balance_, 0);
  if (keyDebt_ < 0) balance_ = std::max(std::exchange(keyDebt_, 0), -FrameBudget());
}

}  // namespace svq1
