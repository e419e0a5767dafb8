#pragma once

#include <array>
#include <vector>

#include "codecs/audio/qdm2/sample_window.h"
#include "codecs/audio/qdm2/tones.h"
#include "codecs/audio/real_fft.h"

namespace audio::qdm2 {

// Draws tones as a decoder does: into the spectra of the short blocks that they span, so that any
// number of tones costs one transform a block.
class ToneSynthesis {
 public:
  explicit ToneSynthesis(const Settings& settings);

  void Add(Place place, int frequency, int channel, Voice voice);
  void Subtract(Place place, int frequency, int channel, Voice voice);

  // Adds all that was drawn to the window, and forgets it.
  void MixInto(SampleWindow& window);

 private:
  // The longest tone may begin with the next frame.
  static constexpr int kBlocks = 3 * kFrameSteps;

  // Bin 0 of a block. Tones spill over both ends, into bins that are there for that.
  HalfSpectrum Block(int channel, int step);
  void MixBlock(HalfSpectrum block, std::span<f32> samples);

  int channels_, bins_;
  std::vector<f32> spectra_;
  std::array<u64, kMostChannels> drawn_{};  // a bit for each block
  RealFft fft_;
};

}  // namespace audio::qdm2
