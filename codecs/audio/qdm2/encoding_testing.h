#pragma once

#include <vector>

#include "codecs/audio/qdm2/settings.h"

// For tests and benchmarks: sounds, and their packets. Sounds are interleaved.
namespace audio::qdm2 {

using Sound = std::vector<i16>;

struct Sine {
  f64 hertz, amplitude, phase = 0;
};

Sound Sines(const std::vector<Sine>& sines, int sampleRate, int length);
// Six sines of a chord, with phases that the seed chooses.
std::vector<Sine> Chord(u32 seed);
Sound WhiteNoise(int amplitude, int length, u32 seed = 1);
Sound Stereo(const Sound& left, const Sound& right);

std::vector<u8> Encode(const Settings& settings, const Sound& sound);

}  // namespace audio::qdm2
