#pragma once

#include <benchmark/benchmark.h>

#include "codecs/jpeg_yardstick_testing.h"

// How all video compressors are timed: on the same frames, beside JPEG.

// Moving texture with noise that runs there and back, so that it can be repeated without a cut.
inline std::vector<film::Frame> TimedFilm(int width, int height) {
  std::vector<film::Frame> frames;
  for (int n = 0; n < 16; ++n) frames.push_back(film::Film(width, height, std::min(n, 16 - n)));
  return frames;
}

// One iteration is one frame: compress(frame) answers its bytes.
template <class Compress>
void TimeFrames(benchmark::State& state, const std::vector<film::Frame>& frames,
                Compress compress) {
  std::size_t count = 0;
  f64 bytes = 0;
  for (auto _ : state) bytes += static_cast<f64>(compress(frames[count++ % frames.size()]));
  state.counters["frames/s"] = benchmark::Counter(1, benchmark::Counter::kIsIterationInvariantRate);
  state.counters["bytes"] = benchmark::Counter(bytes, benchmark::Counter::kAvgIterations);
}

// JPEG at the quality that makes about so many bytes of the first frame.
inline void TimeJpegYardstick(benchmark::State& state, const std::vector<film::Frame>& frames,
                              std::size_t bytes) {
  JpegYardstick jpeg(frames[0], bytes);
  TimeFrames(state, frames, [&](const film::Frame& frame) { return jpeg.Compress(frame); });
  state.counters["quality"] = jpeg.Quality();
}
