#pragma once

#include "standin/sound/chain/channel_mix.h"
#include "standin/sound/channel_layout.h"

// A single output has the mean of what left and right would have, not their sum.

// What clients are told, a row for each input channel. Nothing when the channels of one side have
// no names and an input would be lost: then clients have rules of their own.
std::optional<std::vector<f32>> LevelsByLabel(const ChannelLayout& input,
                                              const ChannelLayout& output);

// How this host itself mixes what it plays and converts: by the same levels, but no channel is lost
// for want of a name. The sides' volumes are those of the output or, where that has no sides, of
// the input.
ChannelMix MixBetween(const ChannelLayout& input, const ChannelLayout& output, f32 left = 1,
                      f32 right = 1);
