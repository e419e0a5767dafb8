#pragma once

#include "standin/sound/chain/channel_mix.h"
#include "standin/sound/channel_layout.h"

// What clients are told, a row for each input channel. Nothing when the channels of one side have
// no names and an input would be lost: then clients have rules of their own.
std::optional<std::vector<f32>> LevelsByLabel(const ChannelLayout& input,
                                              const ChannelLayout& output);

// How this host itself mixes what it plays and converts: by the same levels, but no channel is lost
// for want of a name, and a single output has the mean of left and right, not their sum. The sides'
// volumes are those of the output or, where that has no sides, of the input.
ChannelMix MixBetween(const ChannelLayout& input, const ChannelLayout& output, f32 left = 1,
                      f32 right = 1);
