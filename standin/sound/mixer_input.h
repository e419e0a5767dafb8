#pragma once

#include <cmath>
#include <optional>

#include "standin/sound/chain/sample_chain.h"

// One source of the older mixer. It asks the client's routine for sound whenever the record is used
// up, and brings that to the mixer's rate and channels. A record without a buffer is silence.
class MixerInput {
 public:
  // The record stays in use until Stop, or until its routine has no more.
  Status Start(SoundParameterRecord& record, const StreamFormatRecord& output);
  void Stop();
  // Those of the format that its record now names. What it offered before keeps the former ones.
  Status SetSettings(std::span<const u8> settings);

  // Adds its next sound; `added` samples are fewer than the sum has only where that ends.
  Status AddTo(std::span<Sample> sum, std::size_t& added);

 private:
  // What a chain is made for.
  struct Played {
    FourCC format;
    u16 channels, sampleSize;
    f64 rate;  // with the record's multiplier: the pitch changes too

    bool operator==(const Played&) const = default;
  };

  Played PlayedNow() const;
  Status Produce(std::size_t wantedFrames);
  bool Refill();
  Status OpenChain();
  Status Convert(std::size_t wantedFrames);
  Status EndRun();
  void Keep(std::span<const Sample> samples);
  i64 FramesOwed() const { return std::max<i64>(std::llround(due_) - made_, 0); }

  SoundParameterRecord* record_ = nullptr;
  f64 outputRate_ = 0;
  u32 channels_ = 0;
  std::vector<u8> settings_;
  FourCC settingsFormat_ = 0;  // for which they are meant

  std::optional<SampleChain> chain_;
  Played played_{};
  bool isRunning_ = false;

  // In frames of the output. Each run ends where the sound so far is due to, so that the rounding
  // of many runs does not add up and the sources stay together.
  f64 due_ = 0;
  i64 made_ = 0;
  Queue<Sample> ready_;
  i64 silentFrames_ = 0;  // behind what is ready
};
