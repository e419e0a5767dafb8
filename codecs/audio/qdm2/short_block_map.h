#pragma once

#include <array>
#include <vector>

#include "codecs/audio/qdm2/sample_window.h"
#include "codecs/audio/qdm2/tones.h"
#include "codecs/audio/real_fft.h"

namespace audio::qdm2 {

// How loud the sound is, before any tone is taken out: for each step of the window, in bands about
// a third of an octave wide.
class ShortBlockMap {
 public:
  explicit ShortBlockMap(const Settings& settings);

  // Measures the steps that are new in the window.
  void Update(SampleWindow& window);
  void DropFrame();

  // The mean factor, at least 1, by which the sound grows from step to step of a place.
  f32 Growth(Place place) const;

  // How much a tone of amplitude 1 would be missed: the more, the quieter its surroundings are,
  // and for short and high tones the more suddenly these begin.
  f32 Audibility(Place place, int frequency) const;

 private:
  static constexpr int kSteps = (SampleWindow::kFrames - 1) * kFrameSteps + 1;
  static constexpr int kMostBands = 20;

  struct Band {
    f32 loudness;
    f32 exposure;  // 1 / sqrt(loudness)
  };
  using Row = std::array<Band, kMostBands>;

  void AddMagnitudes(std::span<const f32> block);
  Row MeanOfBands() const;
  f32 Rise(int step, int band) const {
    return rows_[step + 1][band].loudness / rows_[step][band].loudness;
  }

  int channels_, bins_;
  std::vector<f32> taper_;
  std::vector<int> bandStarts_;  // and the end of the last
  std::vector<u8> bandOfBin_;

  std::array<Row, kSteps> rows_{};
  int measured_ = 0;

  RealFft fft_;
  std::vector<f32> block_, re_, im_, magnitudes_;
};

}  // namespace audio::qdm2
