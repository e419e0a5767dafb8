#include "standin/sound/chain/channel_mix.h"

#include <algorithm>

namespace {

template <class T>
void AddChannel(const T* from, std::size_t fromStride, T level, T* to, std::size_t toStride,
                std::size_t frames) {
  for (std::size_t i = 0; i < frames; ++i) to[i * toStride] += level * from[i * fromStride];
}

}  // namespace

ChannelMix::ChannelMix(u32 inputs, u32 outputs, std::span<const f32> levels)
    : inputs_(inputs), outputs_(outputs) {
  for (u32 input = 0; input < inputs; ++input)
    for (u32 output = 0; output < outputs; ++output)
      if (const f32 level = levels[input * outputs + output]; level != 0)
        routes_.push_back({input, output, level});
}

bool ChannelMix::ChangesNothing() const {
  const auto isStraight = [](const Route& r) { return r.input == r.output && r.level == 1; };
  return inputs_ == outputs_ && routes_.size() == inputs_ &&
         std::ranges::all_of(routes_, isStraight);
}

i32 ChannelMix::SourceOf(u32 output) const {
  const auto route = std::ranges::find(routes_, output, &Route::output);
  return route == routes_.end() ? -1 : static_cast<i32>(route->input);
}

void ChannelMix::Mix(std::span<const Sample> from, std::vector<Sample>& to) const {
  const std::size_t frames = from.size() / inputs_;
  to.assign(frames * outputs_, 0);
  if (frames == 0) return;
  for (const Route& route : routes_)
    AddChannel<Sample>(&from[route.input], inputs_, route.level, &to[route.output], outputs_,
                       frames);
}

void ChannelMix::MixPlanes(std::span<const f32* const> from, std::size_t frames,
                           std::vector<f32>& to) const {
  to.assign(frames * outputs_, 0);
  for (const Route& route : routes_)
    AddChannel(from[route.input], 1, route.level, to.data() + route.output * frames, 1, frames);
}
