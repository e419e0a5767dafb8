/*
 * Resamples interleaved sound by running a filter over one queue per channel. Change splits the
 * input into the queues, and Deliver computes outputs while the queues hold enough frames, hands
 * them to the sink in blocks and drops what has been passed. The place of the next output is a
 * whole frame plus a fraction counted in units of the step's denominator. Restart must come
 * between End and new sound, because End leaves silence in the queues.
 */
#include "standin/sound/chain/rate_change.h"

#include <cmath>
#include <numeric>

RateChange::Step::Step(f64 from, f64 to)
    : numerator(std::llround(from * 65536)), denominator(std::llround(to * 65536)) {
  // 48000 to 44100 becomes 160 / 147.
  const u64 common = std::gcd(numerator, denominator);
  numerator /= common;
  denominator /= common;
}

u64 RateChange::MostFramesHeld(f64 from, f64 to) {
  const f64 reach = static_cast<f64>(SincFilter::TapsFor(from / to) / 2);
  return from == to ? 0 : static_cast<u64>((reach + 1) * to / from) + 1;
}

RateChange::RateChange(f64 from, f64 to, u32 channels)
    : step_(from, to), filter_(from / to, step_.denominator), channels_(channels) {
  Restart(0);
}

void RateChange::Restart(f64 firstFrame) {
  for (Queue<f32>& channel : channels_) {
    // With Reach() - 1 zeros in front, input frame 0 lies at the centre of the first taps, which
    // is why the output has no delay.
    channel.Clear();
    channel.Grow(filter_.Reach() - 1);
  }
  const f64 whole = std::floor(firstFrame);
  const u64 places = std::llround((firstFrame - whole) * static_cast<f64>(step_.denominator));
  // A fraction just below 1 can round up to the full denominator; that carries into the whole
  // frame, so that place_ stays below the denominator.
  first_ = static_cast<u64>(whole) + places / step_.denominator;
  place_ = places % step_.denominator;
}

Status RateChange::Change(std::span<const Sample> samples, const SampleSink& sink) {
  const std::size_t count = channels_.size(), frames = samples.size() / count;
  for (std::size_t c = 0; c < count; ++c) {
    const std::span<f32> room = channels_[c].Grow(frames);
    for (std::size_t i = 0; i < frames; ++i) room[i] = static_cast<f32>(samples[i * count + c]);
  }
  return Deliver(sink);
}

Status RateChange::End(const SampleSink& sink) {
  // With this much silence the last output is the last one that lies before the end of the input:
  // 4800 frames from 48000 to 44100 give 4410.
  for (Queue<f32>& channel : channels_) channel.Grow(filter_.Reach());
  return Deliver(sink);
}

Status RateChange::Deliver(const SampleSink& sink) {
  const std::size_t held = channels_[0].Waiting().size();
  const u64 wholeStep = step_.numerator / step_.denominator;
  const u64 partStep = step_.numerator % step_.denominator;
  while (first_ + filter_.Taps() <= held) {
    block_.clear();
    while (first_ + filter_.Taps() <= held && block_.size() < kBlockSamples) {
      for (const Queue<f32>& channel : channels_)
        block_.push_back(filter_.At(&channel.Waiting()[static_cast<std::size_t>(first_)], place_));
      place_ += partStep;
      const bool carries = place_ >= step_.denominator;
      // Both summands are below the denominator, so one subtraction is enough. At 160 / 147 the
      // place grows by 13, and the twelfth step goes from 143 to 156, which is 9 and a carry.
      place_ -= carries ? step_.denominator : 0;
      first_ += wholeStep + carries;
    }
    if (const Status status = sink(block_)) return status;
  }
  // After a Restart far ahead, first_ can lie beyond what is held; the rest of the distance then
  // stays in first_ for later input.
  const auto passed = static_cast<std::size_t>(std::min<u64>(first_, held));
  for (Queue<f32>& channel : channels_) channel.Drop(passed);
  first_ -= passed;
  return kSuccess;
}
