#pragma once

#include "codecs/reference_decoding_testing.h"

// A decoder of QDM2 that accounts for every byte, to prove the encoder with. It draws the tones; of
// the noise it only reports the levels.
namespace reference::qdm2 {

struct Tone {
  int level;      // 0 to 4: the tone lasts 2^(level + 1) half blocks
  int time;       // samples from the start of its frame
  int frequency;  // bin of a transform as long as the tone
  int channel;
  int amplitude;  // in half octaves, 4 = 1.0
  int phase;      // in eighths of a turn
};

struct Packet {
  std::vector<Tone> tones;
  // Levels by channel, group and eighth of the frame. Group 0 is never sent, and left out here.
  std::vector<std::vector<std::array<int, 8>>> envelope;
};

double AmplitudeOfLevel(int level);

class Decoder {
 public:
  Decoder(int channels, int sampleRate, int bitRate);

  int FrameSize() const { return 16 * halfBlock_; }
  int PacketSize() const;
  // Sample i of what is decoded is sample i + Lead() of what went in.
  int Lead() const { return 2 * halfBlock_; }

  // Throws Refused.
  Packet Parse(std::span<const u8> packet) const;

  // Adds a tone to a channel's sound, which grows as needed.
  void Draw(const Tone& tone, int frame, std::vector<double>& sound) const;

  // The tones of packets that follow one another: a frame of samples for each, channel by channel.
  std::vector<std::vector<double>> Decode(std::span<const u8> packets) const;

 private:
  int channels_, sampleRate_, bitRate_;
  int rateClass_, halfBlock_;
};

}  // namespace reference::qdm2
