#pragma once

#include "settings/stdaudio/model/settings.h"

namespace stdaudio {

using RateRanges = std::vector<AudioRateRange>;

constexpr f64 kStandardRates[] = {8000,  11025, 12000, 16000, 22050, 24000, 32000,
                                  44100, 48000, 64000, 88200, 96000, 192000};

// The parts of the ranges that the restriction, which ascends, allows; an empty one allows all.
RateRanges Intersect(const RateRanges& ranges, const RateRanges& restriction);
bool Covers(const RateRanges& ranges, f64 rate);
// The rate where the ranges cover it, else the nearest standard rate that they do, else 0.
f64 NearestRate(const RateRanges& ranges, f64 rate);

// Fills in the available and the applicable depths; a codec has none.
void ListDepths(const StreamFormatRecord& output, Choices<u32>& depths);
// Moves linear PCM to the deepest applicable depth that is no deeper, else to the first. Where
// floats have none they become integers. Leaves the packet fields to be filled out; false = nothing
// changed.
bool FitDepth(std::vector<u32> allowed, StreamFormatRecord& output);

}  // namespace stdaudio
