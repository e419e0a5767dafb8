#pragma once

#include <vector>

#include "support/types.h"

// Source pixels to luma and chroma. The colour model is made for a cheap way back:
// R = Y + 2V, G = Y - V - U / 2, B = Y + 2U, with U and V counted from kNoChroma.
namespace vq {

constexpr u8 kNoChroma = 128;

enum class SourceFormat : FourCC {
  kArgb = 32,
  kUnsignedYuv = 'yuvs',  // Y0 U Y1 V, taken as they are
  kSignedYuv = 'yuvu',
};

struct Source {
  const u8* first;
  std::ptrdiff_t rowBytes;
  SourceFormat format;
};

struct Plane {
  int width = 0, height = 0;
  std::vector<u8> samples;  // row by row, without gaps

  Plane() = default;
  Plane(int w, int h, u8 value = 0) : width(w), height(h), samples(std::size_t(w) * h, value) {}

  u8* Row(int y) { return &samples[std::size_t(y) * width]; }
  const u8* Row(int y) const { return &samples[std::size_t(y) * width]; }
};

// The chroma planes are half as wide and half as high as the luma plane.
struct Planes {
  Plane y, u, v;
};

// Width and height are multiples of 4. Of a gray picture only the luma is taken.
Planes ConvertRows(const Source& source, int top, int width, int height, bool gray);

// Half as wide and half as high, by the filter 1 3 3 1 across and then down, the edges repeated.
Plane Halve(const Plane& plane);

}  // namespace vq
