#pragma once

#include <vector>

#include "standin/sound/pcm_samples.h"
#include "standin/sound/sound_feed.h"

// Converts PCM of any size, order, channel count and rate into that of the given record. Between
// two rates it draws straight lines.
class PcmConverter : public SoundFeed {
 public:
  PcmConverter(SoundFeed& source, const SoundBufferRecord& to) : source_(source), output_(to) {}

  ComponentResult Next(SoundBufferRecord** record) override;
  SoundBufferRecord& Output() { return output_; }

  // Lets the next call deliver this many frames of silence.
  void AddSilence(u32 frames) { silence_ = frames; }
  u64 FramesDelivered() const { return delivered_; }

 private:
  void Convert(const SoundBufferRecord& sound);
  void Append(const i32* frame);

  SoundFeed& source_;
  SoundBufferRecord output_;
  std::vector<u8> data_;
  u32 silence_ = 0;
  u64 delivered_ = 0;

  // The last frame read, and how far behind it the next one to write lies, in 1/2^32 of a frame.
  i32 last_[2] = {};
  bool started_ = false;
  u64 position_ = 0;
};
