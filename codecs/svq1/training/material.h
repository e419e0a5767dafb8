#pragma once

#include <vector>

#include "codecs/macroblocks/plane.h"

// The pictures that the codebooks are trained on.
namespace svq1::training {

struct Picture {
  int width = 0, height = 0;
  std::vector<u8> samples = std::vector<u8>(static_cast<std::size_t>(width * height));

  u8& At(int x, int y) { return samples[y * width + x]; }
  u8 At(int x, int y) const { return samples[y * width + x]; }
  macroblocks::Plane Plane() { return {{samples.data(), width}, width, height}; }
  macroblocks::ConstPlane Plane() const { return {{samples.data(), width}, width, height}; }
};

// Overlapping shapes of all sizes, the small ones on top. Even scenes are busy and sharp, odd ones
// calm. From frame to frame all shapes drift, and some go their own way.
Picture PaintScene(int scene, int frame);

}  // namespace svq1::training
