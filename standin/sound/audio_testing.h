#pragma once

#include <cstring>
#include <vector>

#include "host/audio_converters.h"
#include "standin/host_testing.h"

// For tests of audio converters and of what stands on them.

constexpr u32 kUnsignedSamples = 8, kFloatLittle = 9, kFloatBig = 11, kSignedLittle = 12,
              kSignedBig = 14, kCanonical = 0x29;

inline StreamFormatRecord Pcm(u32 bits, u32 flags, u32 channels, f64 rate = 48000) {
  StreamFormatRecord format{rate, 'lpcm', flags, 0, 0, 0, channels, bits, 0};
  HostPcmFormatFillOut(&format);
  return format;
}

inline StreamFormatRecord Coded(FourCC id, u32 channels, f64 rate = 48000) {
  return {rate, id, 0, 0, 0, 0, channels, 0, 0};
}

inline bool operator==(const StreamFormatRecord& a, const StreamFormatRecord& b) {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

// Floats in a buffer for each channel.
struct PlanarBuffers {
  PlanarBuffers(u32 count, u32 frames) : channels(count, std::vector<f32>(frames)) {}

  SoundBufferList* List();

  std::vector<std::vector<f32>> channels;

 private:
  std::vector<SoundBufferList> list_;
};

// Pulls interleaved sound through a converter up to its end, in pieces of so many packets on either
// side. The input's memory is gone as soon as the converter asks again.
std::vector<u8> PullAll(AudioConverter converter, const std::vector<u8>& input,
                        u32 inputPiece = 1000, u32 outputPiece = 1000);
std::vector<u8> Converted(const StreamFormatRecord& from, const StreamFormatRecord& to,
                          const std::vector<u8>& input);
