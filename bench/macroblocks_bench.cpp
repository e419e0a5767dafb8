/*
 * Times the macroblock kernels: conversion of source pixels, residuals, block differences,
 * half-pel planes and 8 x 8 sums. The benchmarks run twice by way of BothForms, once limited to
 * plain code and once with AVX2 allowed. ChooseForm comes first in each and its result is held in
 * a local to the end, so the pictures are made under the same limit. Inputs are made before the
 * loop, which leaves only the kernel in the measured time.
 */
#include <benchmark/benchmark.h>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/macroblocks/block_sums.h"
#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/macroblocks/residual.h"
#include "codecs/macroblocks/source_conversion.h"
#include "support/cpu.h"

// Each kernel over one picture of 352 x 288, beside its plain form.
namespace macroblocks {
namespace {

constexpr int kWidth = 352, kHeight = 288;

OwnedPicture PictureOfFilm(int frameNumber) {
  return Converted(film::Film(kWidth, kHeight, frameNumber));
}

// The first argument chooses the vector form.
[[nodiscard]] auto ChooseForm(benchmark::State& state) {
  state.SetLabel(state.range(0) ? "vector" : "plain");
  return LimitCpu(state.range(0) ? Cpu::kAvx2 : Cpu::kPlain);
}

void BothForms(benchmark::internal::Benchmark* timing) {
  timing->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
}

template <SourceFormat Format>
void MacroblockConversion(benchmark::State& state) {
  const auto form = ChooseForm(state);
  const film::Frame frame = InFormat(film::Film(kWidth, kHeight, 0), Format);
  OwnedPicture picture({kWidth, kHeight});
  for (auto _ : state) ConvertSource(frame.Pixels(), picture);
}
BENCHMARK(MacroblockConversion<SourceFormat::kArgb>)->Apply(BothForms);
BENCHMARK(MacroblockConversion<SourceFormat::kYuvs>)->Apply(BothForms);

// Forward transform, quantiser and inverse transform.
void MacroblockResiduals(benchmark::State& state) {
  const auto form = ChooseForm(state);
  // rebuilt is a picture of its own, so the source stays as it was and each iteration transforms
  // the same pixels.
  const OwnedPicture owner = PictureOfFilm(0), rebuilt({kWidth, kHeight});
  const ConstPicture source = owner;
  for (auto _ : state)
    for (int row = 0; row < MacroblocksFor(kHeight); ++row)
      for (int column = 0; column < MacroblocksFor(kWidth); ++column) {
        Residual residual(source.Blocks(column, row));
        residual.Quantise(2);
        residual.Rebuild(rebuilt.Blocks(column, row));
      }
}
BENCHMARK(MacroblockResiduals)->Apply(BothForms);

template <int Width, int Height, Pattern Kind = Pattern::kAll>
void MacroblockDifferences(benchmark::State& state) {
  const auto form = ChooseForm(state);
  // The plain form is named outright for argument 0, beside the limit on the CPU. Choosing before
  // the loop keeps the test out of the measured time.
  const auto difference = state.range(0) ? BlockDifference<Width, Height, Kind>
                                         : PlainBlockDifference<Width, Height, Kind>;
  // Two frames of the film, since a picture compared with itself would give differences of zero.
  const OwnedPicture a = PictureOfFilm(0), b = PictureOfFilm(1);
  // The blocks tile the picture without overlap: 16 x 16 makes 22 * 18 = 396 calls an iteration, 4
  // x 4 makes 88 * 72 = 6336. Width and Height have to divide 352 and 288, or the last blocks
  // would reach past the edge.
  for (auto _ : state)
    for (int y = 0; y < kHeight; y += Height)
      for (int x = 0; x < kWidth; x += Width)
        benchmark::DoNotOptimize(difference(a.luma.At(x, y), b.luma.At(x, y)));
}
BENCHMARK(MacroblockDifferences<16, 16>)->Apply(BothForms);
BENCHMARK(MacroblockDifferences<16, 16, Pattern::kCheckerboard>)->Apply(BothForms);
BENCHMARK(MacroblockDifferences<16, 16, Pattern::kQuarter>)->Apply(BothForms);
BENCHMARK(MacroblockDifferences<8, 8>)->Apply(BothForms);
BENCHMARK(MacroblockDifferences<4, 4>)->Apply(BothForms);

void MacroblockHalfPelPlanes(benchmark::State& state) {
  const auto form = ChooseForm(state);
  const OwnedPicture picture = PictureOfFilm(0);
  const PlaneLayout layout{kWidth, kHeight};
  const OwnedPlane<u8> right(layout), below(layout), diagonal(layout);
  for (auto _ : state)
    benchmark::DoNotOptimize(HalfPelPlanes(picture.luma, right, below, diagonal));
}
BENCHMARK(MacroblockHalfPelPlanes)->Apply(BothForms);

void MacroblockSums(benchmark::State& state) {
  const auto form = ChooseForm(state);
  const OwnedPicture picture = PictureOfFilm(0);
  // 64 samples of at most 255 add up to no more than 16320, which fits u16.
  const OwnedPlane<u16> sums({kWidth, kHeight});
  for (auto _ : state) SumAllBlocks8x8(picture.luma, sums);
}
BENCHMARK(MacroblockSums)->Apply(BothForms);

}  // namespace
}  // namespace macroblocks
