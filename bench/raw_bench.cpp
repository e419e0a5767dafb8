/*
 * Measures raw pictures drawn into a 1920 x 1080 destination. Deep describes the destination as a
 * band and for each frame begins it, places it and draws it, in that order; ComponentVideo makes a
 * single call. CountPixels reports destination pixels also for scaled pictures, so the roads can
 * be compared with each other and with CopyDestination.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "codecs/pixels/format.h"
#include "codecs/raw/component_video.h"
#include "codecs/raw/deep_band.h"

// Raw pictures drawn into a destination, in pixels a second, beside a copy of that destination.
namespace {

constexpr i32 kWidth = 1920, kHeight = 1080;

void CountPixels(benchmark::State& state) {
  state.counters["pixels/s"] = benchmark::Counter(
      static_cast<double>(state.iterations()) * kWidth * kHeight, benchmark::Counter::kIsRate);
}

void CopyDestination(benchmark::State& state, int pixelBytes) {
  std::vector<u8> from(kWidth * kHeight * pixelBytes, 1), to(from.size());
  for (auto _ : state) {
    std::memcpy(to.data(), from.data(), from.size());
    benchmark::ClobberMemory();
  }
  CountPixels(state);
}
BENCHMARK_CAPTURE(CopyDestination, 1 byte, 1);
BENCHMARK_CAPTURE(CopyDestination, 4 bytes, 4);
BENCHMARK_CAPTURE(CopyDestination, 8 bytes, 8);

struct Road {
  FourCC from, to;
  bool dithered = false;
  bool masked = false;
  i32 fromWidth = 0;  // scaled from a picture of this width, 16:9
};

void Deep(benchmark::State& state, Road road) {
  // 960 gives 540 rows and 3840 gives 2160, the same shape as the destination.
  const i32 width = road.fromWidth ? road.fromWidth : kWidth, height = width * 9 / 16;
  const i32 pixelBytes = raw::BytesPerPixel(road.from);
  const raw::Picture picture{road.from, width, height, width * pixelBytes};
  std::vector<u8> frame(picture.rowBytes * height);
  // Bits 13 to 20 of the product give bytes that vary and are the same on each run.
  for (std::size_t i = 0; i < frame.size(); ++i) frame[i] = static_cast<u8>(i * 2654435761u >> 13);
  // Eight bytes a pixel is room for the widest destination here, 'b64a'. The mask has a bit for
  // each pixel, 240 bytes a row, with six bits of eight set, so it breaks the rows into short
  // runs.
  std::vector<u8> destination(kWidth * kHeight * 8), mask(kWidth / 8 * kHeight, 0b11110011);

  raw::DeepBand band{};
  std::optional<raw::DeepRowScaler> scaler;
  band.format = road.to;
  band.base = destination.data();
  // A copy in the same format takes its pixel size from raw, other formats from pixels.
  band.rowBytes = kWidth * (road.to == road.from ? pixelBytes : pixels::BytesPerPixel(road.to));
  band.dithered = road.dithered;
  if (road.masked) band.mask = {mask.data(), kWidth / 8, 0, kHeight};
  for (auto _ : state) {
    raw::BeginDeepFrame(band, picture, frame, {});
    const raw::BandPlace place{0, height, kWidth, kHeight, kHeight};
    // fromWidth alone decides, so a width of 1920 given there would also take the scaled way.
    road.fromWidth ? PlaceScaledDeepBand(band, place) : PlaceDeepBand(band, place);
    if (DrawDeepBand(band, scaler) != kSuccess) state.SkipWithError("refused");
    benchmark::ClobberMemory();
  }
  CountPixels(state);
}
BENCHMARK_CAPTURE(Deep, b16g to 40, Road{'b16g', 40});
BENCHMARK_CAPTURE(Deep, b32a to 32, Road{'b32a', 32});
BENCHMARK_CAPTURE(Deep, b48r to BGRA, Road{'b48r', 'BGRA'});
BENCHMARK_CAPTURE(Deep, b48r to 24BG, Road{'b48r', '24BG'});
BENCHMARK_CAPTURE(Deep, b64a to 32, Road{'b64a', 32});
BENCHMARK_CAPTURE(Deep, b64a to BGRA, Road{'b64a', 'BGRA'});
BENCHMARK_CAPTURE(Deep, b64a to b64a, Road{'b64a', 'b64a'});
BENCHMARK_CAPTURE(Deep, b64a to BGRA dithered, Road{'b64a', 'BGRA', true});
BENCHMARK_CAPTURE(Deep, b64a to BGRA masked, Road{'b64a', 'BGRA', false, true});
BENCHMARK_CAPTURE(Deep, b64a to BGRA from half size, Road{'b64a', 'BGRA', false, false, 960});
BENCHMARK_CAPTURE(Deep, b64a to BGRA from twice the size, Road{'b64a', 'BGRA', false, false, 3840});

void ComponentVideo(benchmark::State& state, FourCC format) {
  const raw::Picture picture{format, kWidth, kHeight, kWidth * 4};
  // Source and destination have four bytes a pixel, so one size and one row length serve both.
  std::vector<u8> frame(picture.rowBytes * kHeight, 100), destination(frame.size());
  for (auto _ : state) {
    if (DrawComponentVideo(picture, frame, destination.data(), picture.rowBytes) != kSuccess)
      state.SkipWithError("refused");
    benchmark::ClobberMemory();
  }
  CountPixels(state);
}
BENCHMARK_CAPTURE(ComponentVideo, r408 to 32, 'r408');
BENCHMARK_CAPTURE(ComponentVideo, v408 to r408, 'v408');

}  // namespace
