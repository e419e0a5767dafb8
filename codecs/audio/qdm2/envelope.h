#pragma once

#include <array>
#include <span>
#include <vector>

#include "codecs/audio/qdm2/filterbank.h"
#include "codecs/audio/qdm2/sample_window.h"

namespace audio::qdm2 {

// How loud the sound is that the tones leave, which a decoder replaces by noise: a row for each
// group of bands and channel, with an amplitude for each eighth of the frame.
class Envelope {
 public:
  static constexpr int kSlots = 8;
  using Row = std::array<u8, kSlots>;

  // Silence.
  explicit Envelope(const Settings& settings);

  // By group, then by channel. The lowest band belongs to no group: there only tones are sent.
  std::span<Row> Rows() { return std::span(rows_).first(count_); }

 private:
  static constexpr int kMostGroups = 9;

  std::array<Row, kMostGroups * kMostChannels> rows_{};
  int count_;
};

class EnvelopeMeter {
 public:
  explicit EnvelopeMeter(const Settings& settings);

  // Of the packet's frame, once for each.
  Envelope Measure(SampleWindow& window);

 private:
  Settings settings_;
  std::vector<Filterbank> filterbanks_;  // by channel
  Filterbank::Subbands subbands_;
};

}  // namespace audio::qdm2
