#pragma once

#include "standin/sound/chain/samples.h"
#include "standin/sound/chain/sinc_filter.h"

// Changes the rate of sound without delaying it: output frame n is the input at n x from / to, so
// that a second stays a second. It waits for the frames that the filter reaches ahead.
class RateChange {
 public:
  // The filter grows with the step, and the output with its inverse.
  static bool CanChange(f64 from, f64 to) { return from <= to * 4096 && to <= from * 4096; }
  // The most output that is held back for the end.
  static u64 MostFramesHeld(f64 from, f64 to);

  RateChange(f64 from, f64 to, u32 channels);

  // Forgets all sound. The first output lies at that frame of the input to come.
  void Restart(f64 firstFrame);
  Status Change(std::span<const Sample> samples, const SampleSink& sink);
  // The input has ended; silence is taken to follow it.
  Status End(const SampleSink& sink);

 private:
  // From / to in lowest terms. Places are counted in whole numbers, and so never drift.
  struct Step {
    Step(f64 from, f64 to);
    u64 numerator, denominator;
  };

  Status Deliver(const SampleSink& sink);

  const Step step_;
  const SincFilter filter_;
  std::vector<Queue<f32>> channels_;
  // Of the next output: where its taps begin in the channels, and its place behind their centre.
  u64 first_ = 0;
  u64 place_ = 0;
  std::vector<Sample> block_;
};
