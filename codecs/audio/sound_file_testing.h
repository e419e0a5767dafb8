#pragma once

#include <algorithm>
#include <vector>

#include "support/byte_order.h"

// For tests and benchmarks: sound files in memory, written and read by libsndfile.
namespace sndfile {

// libsndfile's own numbers: a format is a kind of file | a coding | a byte order.
constexpr int kWaveFile = 0x10000, kAiffFile = 0x20000, kSunFile = 0x30000, kRawFile = 0x40000,
              kOggFile = 0x200000;
constexpr int kSigned8 = 1, kPcm16 = 2, kUnsigned8 = 5;
constexpr int kPcm24 = 3, kPcm32 = 4, kFloat32 = 6, kFloat64 = 7, kMuLaw = 0x10, kALaw = 0x11,
              kImaAdpcm = 0x12, kMsAdpcm = 0x13, kVorbis = 0x60;
constexpr int kBigEndian = 0x20000000;

}  // namespace sndfile

namespace audio {

// All is 0 for a file that cannot be read.
struct SoundFileContents {
  int format = 0;  // without the byte order
  int rate = 0, channels = 0;
  i64 frames = 0;
  std::vector<f64> samples;  // from -1 to 1
};

class SoundFileInMemory {
 public:
  static constexpr int kRate = 48000;

  SoundFileInMemory() = default;
  explicit SoundFileInMemory(std::vector<u8> bytes) : bytes_(std::move(bytes)) {}

  const std::vector<u8>& Bytes() const { return bytes_; }

  void Write(int format, int channels, const std::vector<i16>& samples, int rate = kRate);

  // All samples, at most count. A file without a header needs its format and channels. They are
  // read as floats, since integers from a float file would lose their scale.
  std::vector<i16> Read(std::size_t count, int rawFormat = 0, int channels = 0);

  // Of a file with a header.
  SoundFileContents Contents();

  // As Read without a detour, for timing.
  void ReadInto(std::vector<i16>& samples);

 private:
  std::vector<u8> bytes_;
};

// The two chunks of a WAVE file that a decoder needs.
struct WaveParts {
  std::vector<u8> format, data;
};

inline WaveParts PartsOf(const std::vector<u8>& wave) {
  WaveParts parts;
  for (std::size_t at = 12; at + 8 <= wave.size();) {
    const FourCC id = LoadBig<u32>(&wave[at]);
    const std::size_t size =
        std::min<std::size_t>(LoadLittle<u32>(&wave[at + 4]), wave.size() - at - 8);
    const auto begin = wave.begin() + static_cast<std::ptrdiff_t>(at + 8);
    if (id == 'fmt ') parts.format.assign(begin, begin + static_cast<std::ptrdiff_t>(size));
    if (id == 'data') parts.data.assign(begin, begin + static_cast<std::ptrdiff_t>(size));
    at += 8 + size + size % 2;
  }
  return parts;
}

}  // namespace audio
