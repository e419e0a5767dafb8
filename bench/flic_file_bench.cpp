/*
 * Pictures made of random runs go through a FLIC encoder that remembers the previous frame. The
 * kind of run decides what it meets: the same picture again, two pictures in turn, or a picture
 * with the memory cleared first. All rates count raw pixels, as the plain copy does.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "formats/flic/flic_encoder.h"

// Frames of 640 x 480 for a FLIC file. Copying their pixels is the yardstick.
namespace {

constexpr std::size_t kWidth = 640, kHeight = 480;

// Runs of 1 to `longest` equal pixels.
std::vector<u8> MakePixels(u32 longest, u32 seed) {
  // The generator is seeded by the caller, so every run times the same pictures.
  std::minstd_rand random(seed);
  std::vector<u8> pixels;
  while (pixels.size() < kWidth * kHeight) {
    const u8 index = static_cast<u8>(random() >> 8);
    // A `longest` of 1 always gives runs of one pixel, which is noise; 60 gives runs of 1 to 60.
    pixels.insert(pixels.end(), 1 + random() % longest, index);
  }
  // The last run may reach past the picture, so the excess is cut off.
  pixels.resize(kWidth * kHeight);
  return pixels;
}

void FlicCopyFrame(benchmark::State& state) {
  const std::vector<u8> from = MakePixels(1, 1);
  std::vector<u8> to(from.size());
  for (auto _ : state) {
    std::ranges::copy(from, to.begin());
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * kWidth * kHeight);
}
BENCHMARK(FlicCopyFrame);

enum Kind { kUnchanged, kDelta, kKey };

void FlicEncode(benchmark::State& state, u32 longestRun, Kind kind) {
  const std::vector<u8> pictures[] = {MakePixels(longestRun, 1), MakePixels(longestRun, 2)};
  flic::FrameEncoder encoder(kWidth, kHeight, {}, true);
  int turn = 0;
  for (auto _ : state) {
    if (kind == kKey) encoder.ForgetPrevious();
    // Flips between 0 and 1, so successive frames always come from different seeds.
    if (kind != kUnchanged) turn ^= 1;
    benchmark::DoNotOptimize(encoder.Encode({pictures[turn].data(), kWidth, kWidth, kHeight}));
  }
  state.SetBytesProcessed(state.iterations() * kWidth * kHeight);
}
BENCHMARK_CAPTURE(FlicEncode, unchanged, 1, kUnchanged);
BENCHMARK_CAPTURE(FlicEncode, noise_delta, 1, kDelta);
BENCHMARK_CAPTURE(FlicEncode, noise_key, 1, kKey);
BENCHMARK_CAPTURE(FlicEncode, areas_delta, 60, kDelta);
BENCHMARK_CAPTURE(FlicEncode, areas_key, 60, kKey);

}  // namespace
