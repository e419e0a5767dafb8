#include "codecs/macroblocks/rate_buffer.h"

#include <algorithm>
#include <cmath>

namespace macroblocks {
namespace {

constexpr f64 kIdealFullness = 0.1;
constexpr f64 kIntraShare = 3;          // an intra picture takes one in so many bits of the room
constexpr f64 kIntraBitsPerSample = 8;  // but no more than this
constexpr f64 kMostOfRoom = 0.8;        // a picture often gets larger than its target
constexpr f64 kMostGivenUp = 0.5;       // of a frame's share, to drain a full buffer

f64 RoundedFrames(f64 frames) { return std::max(std::floor(frames + 0.5), 1.0); }

}  // namespace

f64 DataRate::BitsPerFrame() const {
  return std::max(std::trunc(bitsPerSecond * frameSeconds), 1.0);
}

// Steers toward the ideal fullness: within a second from above, at once from below. A frame of
// seconds would give up more than it gets.
f64 RateBuffer::PredictedTarget(DataRate rate) const {
  const f64 share = rate.BitsPerFrame();
  if (startingUp_) return share;
  const f64 filled = fullness_ / size_;
  return share - std::trunc(filled > kIdealFullness
                                ? filled * share * std::min(rate.frameSeconds, kMostGivenUp)
                                : (filled - kIdealFullness) * share);
}

// The most that the next picture may take after start-up.
f64 RateBuffer::Room(DataRate rate) const { return rate.BitsPerFrame() + size_ - fullness_; }

// Saved-up bits raise a target, but are no reason to leave a frame out.
bool RateBuffer::HasRoom(DataRate rate) const {
  return startingUp_ || std::min(PredictedTarget(rate), rate.BitsPerFrame()) <= Room(rate);
}

f64 RateBuffer::Target(DataRate rate, bool intra, int lumaSamples) const {
  if (!intra) return PredictedTarget(rate);
  const f64 frames = startingUp_ ? creditSeconds_ / (kIntraShare * rate.frameSeconds)
                                 : (size_ - fullness_) / (kIntraShare * rate.BitsPerFrame());
  const f64 bitsPerSample = rate.bitsPerSecond * rate.frameSeconds / lumaSamples;
  const f64 target =
      PredictedTarget(rate) * RoundedFrames(std::min(frames, kIntraBitsPerSample / bitsPerSample));
  // Beyond the room the picture would be refused, and so would those after it.
  return startingUp_ ? target : std::min(target, kMostOfRoom * Room(rate));
}

bool RateBuffer::Accepts(DataRate rate, f64 bits, f64 target) const {
  if (!startingUp_) return mayOverflow_ || bits < Room(rate);
  // A title over black is no cut, so it is predicted, but no frame's share ever holds it.
  const bool predicted = target <= rate.BitsPerFrame();
  return bits < 2 * target || (predicted && bits < creditSeconds_ * rate.bitsPerSecond);
}

void RateBuffer::Count(DataRate rate, f64 bits, bool fast, bool refused) {
  if (startingUp_) {
    CountInStartUp(rate, bits, fast || refused);
  } else {
    fullness_ += bits - rate.BitsPerFrame();
    if (fast) fullness_ = std::max(fullness_, 0.0);
  }
  mayOverflow_ = refused && fullness_ <= 0;
}

void RateBuffer::CountInStartUp(DataRate rate, f64 bits, bool usesUpItsTime) {
  ++startUpFrames_;
  const f64 sending = bits / rate.bitsPerSecond;
  const f64 used = usesUpItsTime ? std::max(sending, rate.frameSeconds) : sending;
  if (used <= creditSeconds_) {
    creditSeconds_ -= used;
    return;
  }
  startingUp_ = false;
  size_ = rate.BitsPerFrame() * startUpFrames_;
  fullness_ = std::max(std::trunc((sending - creditSeconds_) * rate.bitsPerSecond), 0.0);
}

}  // namespace macroblocks
