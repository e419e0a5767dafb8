#pragma once

#include <optional>

#include "standin/sound/chain/channel_mix.h"
#include "standin/sound/chain/decoding_stage.h"
#include "standin/sound/chain/rate_change.h"

// A chain up to its samples: decoder -> mix -> rate change, less the stages that it does not need.
// It converts all that it is given at once, so that nobody has to keep a buffer for it.
class SampleChain {
 public:
  // At another speed the sound counts as one of another rate. Its decoder is told the real one.
  Status Open(const StreamFormatRecord& input, f64 speed = 1);
  DecodingStage& Decoder() { return decoder_; }

  // The mix may change at any time, as long as its channels stay; those and the rate between runs.
  void SetMix(ChannelMix mix);
  void SetOutputRate(f64 rate);
  const ChannelMix& Mix() const { return mix_; }

  // How many frames of the input before and behind its place an output depends on.
  f64 FramesReached() const;

  // A run is Start, any number of Write, perhaps End, and Stop. Its first output lies at that frame
  // of the input; those before it only fill the filter.
  Status Start(f64 firstFrame = 0);
  Status Write(std::span<const u8> bytes, const SampleSink& sink);
  u64 FramesRead() const { return framesRead_; }  // decoded in this run
  Status End(const SampleSink& sink) { return rateChange_ ? rateChange_->End(sink) : kSuccess; }
  void Stop() { decoder_.Stop(); }

 private:
  Status Convert(std::span<const Sample> samples, const SampleSink& sink);

  DecodingStage decoder_;
  ChannelMix mix_;
  std::vector<Sample> mixed_;
  f64 inputRate_ = 0, outputRate_ = 0;
  std::optional<RateChange> rateChange_;  // kept from run to run: its filter takes time to make
  u64 samplesToSkip_ = 0;
  u64 framesRead_ = 0;
};
