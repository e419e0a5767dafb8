#pragma once

#include <cstddef>
#include <span>

#include "support/types.h"

// What the compressors that work on macroblocks share. Nothing here allocates: planes are views of
// memory that a compressor owns.
namespace macroblocks {

// Rows of samples from some corner on. A stride of 0 repeats one row.
template <class Sample>
struct Rows {
  Sample* first = nullptr;
  std::ptrdiff_t stride = 0;

  constexpr Sample* Row(int y) const { return first + y * stride; }
  constexpr Rows At(int x, int y) const { return {Row(y) + x, stride}; }
  constexpr operator Rows<const Sample>() const { return {first, stride}; }
};
using Samples = Rows<u8>;
using ConstSamples = Rows<const u8>;

// Its rows begin at sample (0, 0); the border lies around width x height on all four sides.
template <class Sample>
struct PlaneOf : Rows<Sample> {
  int width = 0, height = 0, border = 0;

  // The same samples as a plane without a border.
  constexpr PlaneOf WithBorder() const {
    return {this->At(-border, -border), width + 2 * border, height + 2 * border};
  }
  constexpr operator PlaneOf<const Sample>() const {
    return {{this->first, this->stride}, width, height, border};
  }
};
using Plane = PlaneOf<u8>;
using ConstPlane = PlaneOf<const u8>;

struct PlaneLayout {
  int width = 0, height = 0, border = 0;

  constexpr int Stride() const { return width + 2 * border; }
  constexpr std::size_t SampleCount() const {
    return static_cast<std::size_t>(Stride()) * (height + 2 * border);
  }
  // The memory holds at least SampleCount().
  template <class Sample>
  constexpr PlaneOf<Sample> Over(std::span<Sample> memory) const {
    return {Rows<Sample>{memory.data(), Stride()}.At(border, border), width, height, border};
  }
};

// In the unit of the codec: whole, half or sixth samples.
struct MotionVector {
  int x = 0, y = 0;

  bool operator==(const MotionVector&) const = default;
};

void Fill(Samples to, int width, int height, u8 value);
void Copy(ConstSamples from, Samples to, int width, int height);

// Every sample of the border becomes the nearest one of the plane.
void RepeatEdges(const Plane& plane);
// The same for all that lies outside the plane's top left width x height samples, at least 1 x 1.
void RepeatEdges(const Plane& plane, int width, int height);

}  // namespace macroblocks
