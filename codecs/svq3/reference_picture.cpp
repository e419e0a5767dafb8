/*
 * Prepares a picture for motion search and builds predictions from it. The constructor repeats the
 * edges into the border, then interpolates luma planes at half pels and, if asked, at thirds into
 * memory that the caller provides. Predict copies luma from these planes, but interpolates chroma
 * anew for each partition. Vectors arrive in sixths of a pel, which both halves and thirds divide
 * evenly.
 */
#include "codecs/svq3/reference_picture.h"

#include "support/avx2.h"

namespace svq3 {
namespace {

using macroblocks::Plane;

// In twelfths, of a sample and those to its right, below, and both. By the fraction down and
// across; the thirds off the axes are not those of a bilinear mix.
struct Weights {
  // Each set adds up to 12, so flat areas keep their value and a sum stays within 16 bits.
  u16 here, right, below, diagonal;
};
constexpr Weights kHalfWeights[2][2] = {{{12, 0, 0, 0}, {6, 6, 0, 0}},  //
                                        {{6, 0, 6, 0}, {3, 3, 3, 3}}};
constexpr Weights kThirdWeights[3][3] = {{{12, 0, 0, 0}, {8, 4, 0, 0}, {4, 8, 0, 0}},
                                         {{8, 0, 4, 0}, {4, 3, 3, 2}, {3, 4, 2, 3}},
                                         {{4, 0, 8, 0}, {3, 2, 4, 3}, {2, 3, 3, 4}}};

// Reads one sample beyond the width in both rows, even where its weight is 0.
void InterpolateRow(const u8* upper, const u8* lower, Weights weights, int width,
                    u8* __restrict to) {
  constexpr u32 kTwelfth = 5462;  // of 65536; divides exactly up to 12 x 255 + 6
#pragma GCC unroll 1
  for (int x = 0; x < width; ++x) {
    // The 6 rounds to the nearest: 10 and 13 at equal weights give 60 + 78 + 6 = 144, and so 12.
    const auto sum =
        static_cast<u16>(weights.here * upper[x] + weights.right * upper[x + 1] +
                         weights.below * lower[x] + weights.diagonal * lower[x + 1] + 6);
    to[x] = static_cast<u8>(sum * kTwelfth >> 16);
  }
}

// Needs one row below the height as well.
void Interpolate(ConstSamples from, Weights weights, int width, int height, Samples to) {
  for (int y = 0; y < height; ++y)
    InterpolateRow(from.Row(y), from.Row(y + 1), weights, width, to.Row(y));
}

Plane SubPelPlane(const Plane& luma, std::span<u8> memory, int number) {
  const macroblocks::PlaneLayout layout{luma.width, luma.height, luma.border};
  return layout.Over(memory.subspan(number * layout.SampleCount()));
}

// Initialises the first member, so the border is filled before the half pels are interpolated from
// it.
ConstPicture WithRepeatedEdges(const Picture& picture) {
  RepeatEdges(picture);
  return picture;
}

// Rounds down, also below zero, so that the rest is 0 to 5: -1 is whole pel -1 and rest 5.
constexpr int WholePels(int sixths) { return (sixths - (sixths < 0 ? 5 : 0)) / 6; }

}  // namespace

ReferencePicture::ReferencePicture(const Picture& picture, std::span<u8> memory, bool withThirds)
    : picture_(WithRepeatedEdges(picture)),
      halves_(picture.luma, SubPelPlane(picture.luma, memory, 0),
              SubPelPlane(picture.luma, memory, 1), SubPelPlane(picture.luma, memory, 2)),
      hasThirds_(withThirds) {
  // Luma in thirds may only be asked for when HasThirds is true.
  if (!withThirds) return;
  // As far as the search lets a block leave the picture; the border beyond is not interpolated in
  // these planes.
  constexpr int kReach = 16;
  const Plane& luma = picture.luma;
  thirds_[0][0] = luma.WithBorder();
  for (int n = 1; n < 9; ++n) {
    // The half pels occupy planes 0 to 2, so these are 3 to 10. Number 5 is one third down and two
    // across, in plane 7.
    const Plane plane = SubPelPlane(luma, memory, 2 + n);
    thirds_[n / 3][n % 3] = plane.WithBorder();
    RunVectorized([](auto... arguments) { Interpolate(arguments...); }, luma.At(-kReach, -kReach),
                  kThirdWeights[n / 3][n % 3], luma.width + 2 * kReach, luma.height + 2 * kReach,
                  plane.At(-kReach, -kReach));
  }
}

// Chroma moves by half the whole pels, toward zero, and by the same fraction as luma.
template <int Width>
void ReferencePicture::PredictPartitions(const Site& site, const Motion& motion) const {
  const Partitions partitions = PartitionsOf(motion.shape);
  const bool inThirds = motion.grid == kThirdPel;
  for (int n = 0; n < partitions.Count(); ++n) {
    const Position offset = partitions[n], at{site.at.x + offset.x, site.at.y + offset.y};
    const auto [x, y] = motion.vectors[n];
    const ConstSamples from = inThirds ? Luma<kThirdPel>(at, {x / kThirdPel, y / kThirdPel})
                                       : Luma<kHalfPel>(at, {x / kHalfPel, y / kHalfPel});
    const Samples to = site.luma.At(offset).shown;
    for (int row = 0; row < partitions.height; ++row)
      std::memcpy(to.Row(row), from.Row(row), Width);

    // For x = -9 whole is -2 and the rest 3, so chroma moves one sample left and half a sample
    // right.
    const MotionVector whole{WholePels(x), WholePels(y)}, rest{x - 6 * whole.x, y - 6 * whole.y};
    const Weights weights = inThirds ? kThirdWeights[rest.y / kThirdPel][rest.x / kThirdPel]
                                     : kHalfWeights[rest.y / kHalfPel][rest.x / kHalfPel];
    for (int p = 0; const auto& plane : {picture_.cb, picture_.cr})
      Interpolate(plane.At(at.x / 2 + whole.x / 2, at.y / 2 + whole.y / 2), weights, Width / 2,
                  partitions.height / 2, site.chroma[p++].shown.At(offset.x / 2, offset.y / 2));
  }
}

[[gnu::flatten]] void ReferencePicture::Predict(const Site& site, const Motion& motion) const {
  // Turns the width into a constant for the copies and loops; what is neither 16 nor 8 is handled
  // as 4.
  switch (PartitionsOf(motion.shape).width) {
    case 16:
      return PredictPartitions<16>(site, motion);
    case 8:
      return PredictPartitions<8>(site, motion);
    default:
      return PredictPartitions<4>(site, motion);
  }
}

}  // namespace svq3
