/*
 * Makes repeatable 16-bit test sounds from sines or seeded noise, and turns a whole sound into a
 * row of packets. Encode hands an Encoder at most what it asks for before each packet, until the
 * input is used up and the encoder holds no more sound.
 */
#include "codecs/audio/qdm2/encoding_testing.h"

#include <cmath>
#include <numbers>
#include <random>

#include "codecs/audio/qdm2/encoder.h"

namespace audio::qdm2 {

Sound Sines(const std::vector<Sine>& sines, int sampleRate, int length) {
  Sound sound(length);
  for (int i = 0; i < length; ++i) {
    f64 sum = 0;
    for (const auto& [hertz, amplitude, phase] : sines)
      sum += amplitude * std::sin(2 * std::numbers::pi * hertz * i / sampleRate + phase);
    // The amplitudes together must stay within 32767 for the cast to hold the sum; Chord's six of
    // 3000 reach at most 18000.
    sound[i] = static_cast<i16>(std::lround(sum));
  }
  return sound;
}

std::vector<Sine> Chord(u32 seed) {
  std::mt19937 random(seed);
  std::vector<Sine> sines;
  for (const f64 hertz : {220.0, 277.18, 329.63, 440.0, 880.0, 1760.0})
    sines.push_back({hertz, 3000, static_cast<f64>(random() % 6283) / 1000});
  return sines;
}

Sound WhiteNoise(int amplitude, int length, u32 seed) {
  std::mt19937 random(seed);
  Sound sound(length);
  for (i16& sample : sound)
    sample = static_cast<i16>(static_cast<int>(random() % (2 * amplitude + 1)) - amplitude);
  return sound;
}

// The length comes from left, so right must be at least as long.
Sound Stereo(const Sound& left, const Sound& right) {
  Sound sound;
  for (std::size_t i = 0; i < left.size(); ++i) sound.insert(sound.end(), {left[i], right[i]});
  return sound;
}

std::vector<u8> Encode(const Settings& settings, const Sound& sound) {
  Encoder encoder(settings);
  std::span<const u8> pcm(reinterpret_cast<const u8*>(sound.data()), sound.size() * sizeof(i16));
  std::vector<u8> packets;
  while (!pcm.empty() || encoder.HoldsSound()) {
    const std::size_t bytes =
        std::min(pcm.size(), encoder.Wanted() * settings.channels * sizeof(i16));
    // Once the input has ended this hands over an empty span, and the loop goes on only to drain
    // the encoder.
    encoder.Take(pcm.first(bytes), std::endian::little);
    pcm = pcm.subspan(bytes);
    packets.resize(packets.size() + settings.PacketBytes(), 0xAA);
    encoder.WriteNextPacket(std::span(packets).last(settings.PacketBytes()));
  }
  return packets;
}

}  // namespace audio::qdm2
