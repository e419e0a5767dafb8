/*
 * Compares drawing movie frames through the host with a memcpy of frames of the same size.
 * MakeFrames supplies both, and both go round its eight frames. Drawing sets the movie time and
 * then idles the movie, which draws into the offscreen that was made its target before the loop.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "host/offscreens.h"
#include "standin/movies/movie_testing.h"
#include "standin/test_orders.h"

// Stepping through uncompressed frames of 1920 x 1080 into an offscreen of 32 bits, in their own
// size and in 40 percent of it. Copying the same frames from memory is the yardstick.
namespace {

constexpr i16 kWidth = 1920, kHeight = 1080;
constexpr i32 kFrames = 8;

std::vector<TestSamples> MakeFrames(i64 depth) {
  // Each frame has its own buffer: 1920 * 1080 * 24 / 8 = 6220800 bytes, about 50 MB for the
  // eight, so the copy does not read one small block again and again.
  return std::vector(kFrames, TestSamples{std::vector<u8>(kWidth * kHeight * depth / 8, 0x55)});
}

void CopyMovieFrames(benchmark::State& state) {
  const std::vector<TestSamples> frames = MakeFrames(state.range(0));
  std::vector<u8> to(frames[0].bytes.size());
  std::size_t frame = 0;
  for (auto _ : state) {
    std::memcpy(to.data(), frames[frame++ % kFrames].bytes.data(), to.size());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(CopyMovieFrames)->Arg(24)->Arg(32)->Unit(benchmark::kMillisecond);

void DrawMovieFrames(benchmark::State& state) {
  const i16 depth = static_cast<i16>(state.range(0));
  const OwnedMovie movie = NewTestMovie();
  const Track track =
      AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('raw ', kWidth, kHeight, depth),
                 MakeFrames(depth));
  // Percent to 16.16 fixed point, cut towards zero: 40 * 65536 / 100 = 26214.
  const Fixed scale = static_cast<Fixed>(state.range(1) * 0x10000 / 100);
  const Matrix size{{{scale, 0, 0}, {0, scale, 0}, {0, 0, 0x10000}}};
  StandInSetTrackMatrix(track, &size);
  // Rect goes top, left, bottom, right, hence the height before the width.
  const Rect box{0, 0, kHeight, kWidth};
  Offscreen world = nullptr;
  HostOffscreenNewForFormat(&world, 32, &box, nullptr, nullptr, 0);
  HostMovieSetDrawTarget(movie.get(), world, nullptr);
  i32 frame = 0;
  for (auto _ : state) {
    HostMovieSetTimeValue(movie.get(), frame++ % kFrames);
    if (HostMovieIdle(movie.get(), 0, 0) != kSuccess) state.SkipWithError("not drawn");
  }
  HostOffscreenRelease(world);
}
BENCHMARK(DrawMovieFrames)
    ->ArgNames({"depth", "percent"})
    ->ArgsProduct({{24, 32}, {100, 40}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
