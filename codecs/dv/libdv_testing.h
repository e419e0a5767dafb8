#pragma once

// libdv, another codec of the same standard, as a yardstick for tests and benchmarks.

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <span>
#include <vector>

#include "codecs/dv/frame_headers.h"

namespace dv {

// A 'yuvs' picture with smooth parts, edges and grain.
inline std::vector<u8> TestPicture(System system, int grain) {
  std::mt19937 random(1);
  std::uniform_int_distribution<int> noise(-grain, grain);
  std::vector<u8> picture;
  for (int y = 0; y < PictureHeight(system); ++y)
    for (int x = 0; x < kPictureWidth; ++x) {
      const f64 shade = 118 + 50 * std::sin(x * .03 + y * .01) + ((x / 40 + y / 30) % 5 ? 0 : 30);
      const f64 chroma = 128 + 40 * std::sin((x & ~1) * .01 + y * .02 + x % 2);
      picture.push_back(static_cast<u8>(shade + noise(random)));
      picture.push_back(static_cast<u8>(chroma));
    }
  return picture;
}

// The same as '2vuy'.
inline std::vector<u8> As2vuy(std::span<const u8> yuvs) {
  std::vector<u8> swapped(yuvs.size());
  for (std::size_t i = 0; i < yuvs.size(); ++i) swapped[i] = yuvs[i ^ 1];
  return swapped;
}

// A frame with headers alone.
inline std::vector<u8> FrameWithoutSound(System system) {
  std::vector<u8> frame(FrameBytes(system));
  const Sampling sampling = system == System::k625x50 ? Sampling::k420 : Sampling::k411;
  WriteFrameHeaders(frame, {system, sampling}, {}, 0);
  return frame;
}

class LibdvEncoder {
 public:
  explicit LibdvEncoder(System system);
  std::span<const u8> Encode(std::span<const u8> picture);
  // Puts sound into a frame; answers how many samples of each channel.
  int EncodeAudio(std::vector<i16>& left, std::vector<i16>& right, int rate, std::span<u8> frame);

 private:
  std::shared_ptr<void> encoder_;
  std::vector<u8> frame_;
};

// Decodes to 'yuvs'.
class LibdvDecoder {
 public:
  LibdvDecoder();
  std::span<const u8> Decode(std::span<const u8> frame);
  std::array<std::vector<i16>, 4> DecodeAudio(std::span<const u8> frame);

 private:
  std::shared_ptr<void> decoder_;
  std::vector<u8> picture_;
};

}  // namespace dv
