#pragma once

#include <cmath>
#include <random>
#include <string_view>
#include <vector>

#include "support/byte_order.h"

namespace audio {

// For tests and benchmarks: tones that come and go with some noise, interleaved, loud enough that
// every coder must adapt.
inline std::vector<i16> LivelySound(u32 frames, u32 channels) {
  std::mt19937 random(7);
  std::vector<i16> samples;
  for (u32 i = 0; i < frames; ++i)
    for (u32 c = 0; c < channels; ++c) {
      const f64 loudness = 10000 * (1 + std::sin(i * 0.0007 + c));
      const f64 tone = std::sin(i * (0.02 + 0.05 * c)) + 0.4 * std::sin(i * 0.31);
      const f64 noise = static_cast<f64>(random() % 2001) - 1000;
      samples.push_back(static_cast<i16>(loudness * tone * 0.9 + noise));
    }
  return samples;
}

// Two channels of saws under noise that gets louder. They are made in integers, so every build gets
// the same.
inline std::vector<i16> SawsInNoise(int frames) {
  std::mt19937 random(1);
  std::vector<i16> samples;
  for (int i = 0; i < 2 * frames; ++i) {
    const int saw = i * (i % 2 ? 97 : 331) % 20000 - 10000;
    samples.push_back(static_cast<i16>(saw + static_cast<int>(random() % (1 + i / 4))));
  }
  return samples;
}

inline std::vector<u8> BytesOf(const std::vector<i16>& samples) {
  const auto* bytes = reinterpret_cast<const u8*>(samples.data());
  return {bytes, bytes + samples.size() * 2};
}

inline std::vector<i16> SamplesOf(const std::vector<u8>& bytes) {
  std::vector<i16> samples(bytes.size() / 2);
  std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
  return samples;
}

inline std::vector<u8> FromHex(std::string_view text) {
  std::vector<u8> bytes;
  for (std::size_t i = 0; i < text.size(); i += 2)
    bytes.push_back(static_cast<u8>(std::stoi(std::string(text.substr(i, 2)), nullptr, 16)));
  return bytes;
}

}  // namespace audio
