#pragma once

#include <bit>
#include <span>
#include <vector>

#include "codecs/audio/qdm2/settings.h"

namespace audio::qdm2 {

// Five frames of sound: the one that the next packet tells of, and four to look ahead. Tones are
// taken out of it as they are found. What has not come yet is silence.
class SampleWindow {
 public:
  static constexpr int kFrames = 5;

  explicit SampleWindow(const Settings& settings);

  // In samples of each channel.
  int Room() const { return size_ - filled_; }
  bool IsEmpty() const { return filled_ == 0; }

  // Takes interleaved 16-bit samples, no more than there is room for.
  void Append(std::span<const u8> pcm, std::endian order);
  void DropFrame();

  // Positions count from the start of the packet's frame, which lies one short block into the
  // window; they may be negative.
  std::span<f32> Samples(int channel, int position, int count) {
    return std::span(samples_).subspan(channel * size_ + lead_ + position, count);
  }

 private:
  int channels_, frame_, size_, lead_;
  int filled_ = 0;
  std::vector<f32> samples_;  // channel after channel
};

}  // namespace audio::qdm2
