#pragma once

#include <span>
#include <vector>

#include "standin/sound/chain/samples.h"

// Each output channel is a sum of input channels, each at its level.
class ChannelMix {
 public:
  ChannelMix() = default;
  // The levels have a row for each input.
  ChannelMix(u32 inputs, u32 outputs, std::span<const f32> levels);

  u32 Outputs() const { return outputs_; }
  bool ChangesNothing() const;
  // The first input that an output hears; -1 for none.
  i32 SourceOf(u32 output) const;

  void Mix(std::span<const Sample> from, std::vector<Sample>& to) const;
  // The same between channels that lie apart; those of the output lie one after the other.
  void MixPlanes(std::span<const f32* const> from, std::size_t frames, std::vector<f32>& to) const;

 private:
  // Only these cost time: a mixer of 128 inputs hears few of them.
  struct Route {
    u32 input, output;
    f32 level;
  };

  u32 inputs_ = 0, outputs_ = 0;
  std::vector<Route> routes_;
};
