#pragma once

#include <span>
#include <vector>

#include "support/status.h"

namespace audio::qdm2 {

constexpr Status kBitRateTooLow = -3001;

constexpr int kMostChannels = 2;
constexpr int kMostPacketBytes = 2048;

// Time is counted in steps. A short block lasts two of them, and has as many bins as a step has
// samples. A packet tells of one frame.
constexpr int kFrameSteps = 16;

// What a client chooses. All sizes follow from it.
struct Settings {
  i32 version = 1;
  i32 channels = 2;
  i32 sampleRate = 44100;
  i32 bitRate = 24000;

  // 0 to 2; each doubles all lengths.
  int RateClass() const { return sampleRate < 16000 ? 0 : sampleRate < 32000 ? 1 : 2; }
  int StepSamples() const { return 64 << RateClass(); }
  int FrameSamples() const { return kFrameSteps * StepSamples(); }
  int PacketBytes() const;
  // 0 to 2: how finely the envelope divides the spectrum.
  int EnvelopeDetail() const { return bitRate <= 8000 ? 0 : bitRate < 16000 ? 1 : 2; }
};

// Whether sound can be encoded so. All else in this folder relies on settings that passed.
Status Check(const Settings& settings);

// The 'wave' settings, with the 'QDCA' atom without which no decoder can read the sound.
std::vector<u8> WaveChain(const Settings& settings);

// Takes over what a 'QDCA' atom chooses, unchecked; its sizes are not believed. A damaged chain
// changes nothing.
Status ReadSettings(std::span<const u8> chain, Settings& settings);

}  // namespace audio::qdm2
