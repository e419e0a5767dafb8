/*
 * Inputs are built before each timing loop, so making pictures stays out of the results. DvEncode
 * and DvEncodeArgb differ in the pixel layout they describe to Compress, which holds the encoder
 * and the output frame for the whole run; Libdv gives the same generated picture to the other
 * encoder. A last pair times the block transform alone, in two implementations that share one
 * signature.
 */
#include <benchmark/benchmark.h>

#include "codecs/dv/encoder/encoder.h"
#include "codecs/dv/encoder/forward_dct.h"
#include "codecs/dv/libdv_testing.h"

// DV frames compressed in a second, beside libdv on the same pictures; grain makes them harder.
namespace {

using dv::Encoder;
using dv::PictureSize;
using dv::Source;
using dv::SourceFormat;

constexpr int kWidth = dv::kPictureWidth, kHeight = 480;

void CountFrames(benchmark::State& state) {
  // The library multiplies this 1 by the iterations and divides by the measured time: 200
  // iterations in 2 seconds show as 100. Each iteration must therefore compress exactly one frame.
  state.counters["frames/s"] = benchmark::Counter(1, benchmark::Counter::kIsIterationInvariantRate);
}

void Compress(benchmark::State& state, const Source& source, int quality) {
  Encoder encoder({dv::System::k525x60, dv::Sampling::k411});
  std::vector<u8> frame(dv::FrameBytes(dv::System::k525x60));
  for (auto _ : state) encoder.Compress(source, quality, {}, frame);
  CountFrames(state);
}

void DvEncode(benchmark::State& state, int quality, int grain) {
  const std::vector<u8> picture = dv::As2vuy(dv::TestPicture(dv::System::k525x60, grain));
  // The second field is the length of a row: 2vuy takes two bytes a pixel.
  Compress(state, {picture, 2 * kWidth, SourceFormat::k2vuy, PictureSize::kFull}, quality);
}

void Libdv(benchmark::State& state, int grain) {
  const std::vector<u8> picture = dv::TestPicture(dv::System::k525x60, grain);
  dv::LibdvEncoder encoder(dv::System::k525x60);
  for (auto _ : state) encoder.Encode(picture);
  CountFrames(state);
}

BENCHMARK_CAPTURE(Libdv, no grain, 0);
BENCHMARK_CAPTURE(DvEncode, quality 1023 no grain, 1023, 0);
BENCHMARK_CAPTURE(DvEncode, quality 512 no grain, 512, 0);
BENCHMARK_CAPTURE(Libdv, grain, 10);
BENCHMARK_CAPTURE(DvEncode, quality 1023 grain, 1023, 10);
BENCHMARK_CAPTURE(DvEncode, quality 512 grain, 512, 10);
BENCHMARK_CAPTURE(Libdv, noise, 100);
BENCHMARK_CAPTURE(DvEncode, quality 1023 noise, 1023, 100);
BENCHMARK_CAPTURE(DvEncode, quality 512 noise, 512, 100);

// What the conversion of other sources adds.
void DvEncodeArgb(benchmark::State& state) {
  std::vector<u8> picture(4 * kWidth * kHeight);
  // The value steps up every 720 bytes, a quarter of a row, and wraps after 64 rows: byte 1440
  // holds 2, byte 184320 holds 0 again.
  for (std::size_t i = 0; i < picture.size(); ++i) picture[i] = static_cast<u8>(i / kWidth);
  Compress(state, {picture, 4 * kWidth, SourceFormat::kArgb, PictureSize::kFull}, 512);
}
BENCHMARK(DvEncodeArgb);

void DvForwardDct(benchmark::State& state,
                  void (*transform)(dv::BlockCoding&, dv::BlockTransform)) {
  dv::BlockCoding original{}, block{};
  // Spreads 64 different values over -128 to 127: i = 0 gives -128, and i = 7 gives 259 % 256 -
  // 128 = -125.
  for (int i = 0; i < 64; ++i) original.values[i] = static_cast<i16>(i * 37 % 256 - 128);
  for (auto _ : state) {
    // The transform works in place, so without this copy each pass would transform the result of
    // the one before.
    block.values = original.values;
    transform(block, dv::BlockTransform::k88);
    benchmark::DoNotOptimize(block);
  }
}
BENCHMARK_CAPTURE(DvForwardDct, plain, dv::PlainForwardDct);
BENCHMARK_CAPTURE(DvForwardDct, fast, dv::ForwardDct);

}  // namespace
