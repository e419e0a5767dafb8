/*
 * Decodes bytes, mixes the channels and changes the rate, passing each decoded block straight
 * through to the caller's sink. The rate change exists only while input and output rates differ,
 * and is made by Start rather than by the setters. Without one, Convert itself skips the samples
 * in front of the first frame.
 */
#include "standin/sound/chain/sample_chain.h"

#include <cmath>

Status SampleChain::Open(const StreamFormatRecord& input, f64 speed) {
  // Both rates start out equal, so there is no rate change until another output rate is set.
  inputRate_ = outputRate_ = input.sampleRate * speed;
  if (!IsUsableRate(inputRate_) || !AreUsableChannels(input.channelsPerFrame))
    return kBadSoundFormat;
  return decoder_.Open(input);
}

void SampleChain::SetMix(ChannelMix mix) {
  if (mix.Outputs() != mix_.Outputs()) rateChange_.reset();
  mix_ = std::move(mix);
}

void SampleChain::SetOutputRate(f64 rate) {
  if (std::exchange(outputRate_, rate) != rate) rateChange_.reset();
}

f64 SampleChain::FramesReached() const {
  const f64 step = inputRate_ / outputRate_;
  return step == 1 ? 0 : static_cast<f64>(SincFilter::TapsFor(step) / 2);
}

Status SampleChain::Start(f64 firstFrame) {
  // Checked before the filter is made, whose size grows with the ratio.
  if (!RateChange::CanChange(inputRate_, outputRate_)) return kBadSoundFormat;
  if (inputRate_ != outputRate_ && !rateChange_)
    rateChange_.emplace(inputRate_, outputRate_, mix_.Outputs());
  if (rateChange_) rateChange_->Restart(firstFrame);
  framesRead_ = 0;
  // Without a rate change the start is rounded to a whole frame. It is counted in samples after
  // the mix: frame 100 in stereo skips 200.
  samplesToSkip_ = rateChange_ ? 0 : std::llround(firstFrame) * mix_.Outputs();
  return decoder_.Start();
}

Status SampleChain::Write(std::span<const u8> bytes, const SampleSink& sink) {
  return decoder_.Decode(bytes,
                         [&](std::span<const Sample> samples) { return Convert(samples, sink); });
}

Status SampleChain::Convert(std::span<const Sample> samples, const SampleSink& sink) {
  // Counted before the mix, while the samples still have the channels of the input.
  framesRead_ += samples.size() / decoder_.Format().channelsPerFrame;
  if (!mix_.ChangesNothing()) {
    mix_.Mix(samples, mixed_);
    samples = mixed_;
  }
  if (rateChange_) return rateChange_->Change(samples, sink);
  // The skip may stretch over several blocks; the sink gets an empty span for a block that is
  // skipped whole.
  const auto skipped = static_cast<std::size_t>(std::min<u64>(samplesToSkip_, samples.size()));
  samplesToSkip_ -= skipped;
  return sink(samples.subspan(skipped));
}
