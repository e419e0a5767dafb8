#include "codecs/svq3/rate_control.h"

#include <algorithm>

namespace svq3 {
namespace {

constexpr int kKeyAdvantage = 3;  // by which key pictures are finer than predicted ones
constexpr int kFramesBeforeSkipping = 7;
constexpr i64 kLeastTarget = 5, kRepaymentReserve = 32;
constexpr int kMostRepaymentsOfCut = 30;
constexpr f64 kMostRepaymentSeconds = 4;

int Held(int quantiser) { return std::clamp(quantiser, 0, kCoarsestQuantiser); }

f64 BitsPerFrame(const RateRequest& request) {
  return request.dataRate * 8.0 / request.framesPerSecond;
}

// No frame comes near the upper limit, which keeps all products within 64 bits.
i64 ShareOf(const RateRequest& request) {
  return static_cast<i64>(std::clamp(BitsPerFrame(request) + 0.5, 1.0, 0x1p36));
}

// The most that a flat picture takes, at any quantiser: 160 bits, and 16 for each macroblock.
i64 FlatSceneBits(int width, int height) { return 160 + width * height / 16; }

}  // namespace

MacroblockRate PicturePlan::At(int index, int count, i64 spent, int finest) const {
  if (!Adaptive()) {
    const int fixed = std::max(quantiser, finest);
    return {fixed, static_cast<int>(0.9 * fixed + 21.86)};
  }
  const i64 ahead = excess + spent - target * index / count;
  const f64 factor = static_cast<f64>(ahead) * 1.2 / static_cast<f64>(target) + 1;
  const int adapted = static_cast<int>(
      std::clamp<f64>(factor * std::max(quantiser, 1), finest, kCoarsestQuantiser));
  return {adapted, static_cast<int>(adapted * (0.06 * adapted + 0.9) + 6.5)};
}

// Steps of two lead toward the target; one step back after passing it is the last.
std::optional<int> KeySizeSearch::After(int quantiser, i64 bits) {
  const bool tooSmall = bits < range_.least;
  const bool tooLarge = bits > range_.most;
  if (done_ || !(tooSmall || tooLarge)) return {};
  const int direction = tooLarge ? 1 : -1;
  const bool passed = step_ * direction < 0;
  step_ = passed ? direction : 2 * direction;
  const int next = std::clamp(quantiser + step_, finest_, kCoarsestQuantiser);
  done_ = passed || next != quantiser + step_;
  if (next == quantiser) return {};
  return next;
}

bool FrameSkipper::Skips(i64 frameNumber, i64 share, f32 framesPerSecond) {
  const auto framesIn = [&](f64 seconds) { return static_cast<int>(framesPerSecond * seconds); };
  if (countdown_ <= 0) {
    if (static_cast<f64>(credit_) >= -static_cast<f64>(share) * framesPerSecond) return false;
    period_ = 2;
    countdown_ = framesIn(3);
    return true;
  }
  if (frameNumber % period_ == 0) return false;
  if (--countdown_ > 0) return true;
  if (credit_ < share * 3 / 2) {
    period_ += 2;
    countdown_ = framesIn(3);
  } else if (period_ > 2) {
    period_ -= 2;
    countdown_ = framesIn(1);
  }
  return true;
}

// In place of a frame that lasts a second or more, the last picture would stand for all that time.
bool RateControl::SkipsFrame(const RateRequest& request) {
  if (request.dataRate <= 0 || request.framesPerSecond <= 1 || frames_ < kFramesBeforeSkipping ||
      !skipper_.Skips(frames_, ShareOf(request), request.framesPerSecond))
    return false;
  skipper_.Credit(ShareOf(request));
  if (debt_ > 0) debt_ -= repayment_;
  ++frames_;
  return true;
}

int RateControl::FirstQuantiser() const {
  constexpr f64 kPerRow = 0.0069444445f, kPerColumn = 0.0056818184f;  // of 144 and of 176
  const f64 bits = request_.keyFrameRate > 1 ? BitsPerFrame(request_) : request_.dataRate / 4;
  const f64 scaled = bits / (height_ * kPerRow * (width_ * kPerColumn));
  return static_cast<int>(
      std::ranges::count_if(kFirstQuantiserLimits, [&](i32 limit) { return limit > scaled; }));
}

void RateControl::BeginFrame(const RateRequest& request, bool isKey) {
  request_ = request;
  if (request_.keyFrameRate == 0) request_.keyFrameRate = INT32_MAX;
  share_ = Limited() ? ShareOf(request) : 0;
  if (!Limited()) {
    quantiser_ = Held((3150 - 31 * request.quality) / 100 - (isKey ? kKeyAdvantage : 0));
  } else if (frames_ == 0) {
    keyQuantiser_ = quantiser_ = FirstQuantiser();
    keyFrames_ = 1;
  } else if (request_.keyFrameRate > 1) {
    quantiser_ = Held((usual_ + usualBefore_ + 1) / 2 - kKeyAdvantage);
  }
}

PicturePlan RateControl::PlanPredicted() const {
  if (!Limited()) return {quantiser_};
  return {usual_, debt_ > 0 ? std::max(kLeastTarget, share_ - repayment_) : share_, excess_};
}

void RateControl::EndPredicted(const PicturePlan& plan, const PictureAccount& account) {
  quantiser_ = account.lastQuantiser;
  usualBefore_ = usual_;
  usual_ = static_cast<int>(afterKey_ ? account.meanQuantiser + 0.5
                                      : (account.meanQuantiser + usual_ + 1.5) / 2);
  afterKey_ = false;
  ++frames_;
  if (!Limited()) return;
  excess_ += account.macroblockBits - plan.target;
  skipper_.Credit(plan.target - account.bits);
  if (debt_ > 0) debt_ -= std::max<i64>(0, share_ - account.bits - kRepaymentReserve);
}

void RateControl::AverageKeyQuantiser(int quantiser) {
  const i64 before = keyFrames_++;
  keyQuantiser_ = (before * keyQuantiser_ + quantiser + keyFrames_ / 2) / keyFrames_;
}

int RateControl::BeginKey() {
  AverageKeyQuantiser(quantiser_);
  return quantiser_;
}

// The predicted pictures after a key picture make up for it, but only with what they get. Its
// quantiser comes from those before it, and is far too fine where they had nothing to code.
SizeRange RateControl::KeySizes() const {
  if (!Limited()) return {};
  if (request_.keyFrameRate <= 1) return {share_ * 3 / 4, share_ * 5 / 4};
  const f64 frames =
      std::clamp<f64>(kMostRepaymentSeconds * request_.framesPerSecond, 1, request_.keyFrameRate);
  return {.most = static_cast<i64>(static_cast<f64>(share_) * frames) - debt_};
}

void RateControl::EndKey(const PictureAccount& account) {
  AccountForKey(account, static_cast<i64>(kMostRepaymentSeconds * request_.framesPerSecond));
  usualBefore_ = usual_;
}

int RateControl::BeginCut() {
  AverageKeyQuantiser(usual_);
  return Limited() ? static_cast<int>(keyQuantiser_) : Held(usual_ - kKeyAdvantage);
}

// Nobody has planned for a cut, and the next key picture needs its own part. But even in debt a
// frame's share is there to be spent. A flat scene gets all that it can use: where its colour is
// missed by a shade, the next frame counts as a cut too.
SizeRange RateControl::CutSizes() const {
  if (!Limited()) return {};
  const i64 flatScene = FlatSceneBits(width_, height_);
  return {std::max(share_ * 3 / 4, flatScene), std::max({KeySizes().most / 2, share_, flatScene})};
}

void RateControl::EndCut(const PictureAccount& account) {
  AccountForKey(account, kMostRepaymentsOfCut);
}

void RateControl::AccountForKey(const PictureAccount& account, i64 mostRepayments) {
  quantiser_ = account.lastQuantiser;
  usual_ = Held(quantiser_ + kKeyAdvantage);
  afterKey_ = true;
  ++frames_;
  if (!Limited()) return;
  debt_ += account.bits - share_;
  const i64 repayments = std::max<i64>(1, std::min<i64>(request_.keyFrameRate - 1, mostRepayments));
  repayment_ = (debt_ + repayments / 2) / repayments;
}

}  // namespace svq3
