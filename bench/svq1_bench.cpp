/*
 * Whole frames are timed through the function NewSequence returns, which keeps one encoder and one
 * output buffer from call to call, so predicted frames build on those compressed before them. Svq1
 * gives that function to TimeFrames, while the JPEG yardstick calls it once to learn a size to aim
 * for. The codebook search is timed by itself on random bytes, with the implementation chosen as a
 * template argument.
 */
#include "bench/video_timing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq1/codebook_search.h"
#include "codecs/svq1/encoder.h"

// SVQ1 at quality 512 beside JPEG at the bytes of its key frames, and the codebook search beside
// its plain form.
namespace {

using namespace svq1;

// Answers a function that compresses the next frame.
auto NewSequence(const benchmark::State& state, bool allKeyFrames, bool fast) {
  const int width = state.range(0), height = state.range(1);
  // Encoder and buffer are created once inside the closure, outside the timed loop. The lambda is
  // mutable because each call changes both.
  return [=, encoder = Encoder(width, height),
          buffer = std::vector<u8>(LargestFrame(width, height))](const film::Frame& frame) mutable {
    EncodedFrame encoded;
    encoder.Encode({frame.Pixels(), {.quality = 50}, allKeyFrames}, {.fast = fast}, buffer,
                   encoded);
    return encoded.size;
  };
}

void Svq1(benchmark::State& state, bool allKeyFrames, bool fast) {
  TimeFrames(state, TimedFilm(state.range(0), state.range(1)),
             NewSequence(state, allKeyFrames, fast));
}

void Svq1YardstickJpeg(benchmark::State& state) {
  const std::vector<film::Frame> frames = TimedFilm(state.range(0), state.range(1));
  TimeJpegYardstick(state, frames, NewSequence(state, true, false)(frames[0]));
}

void Sizes(benchmark::internal::Benchmark* timing) {
  timing->Args({352, 288})->Args({640, 480})->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(Svq1, KeyFrames, true, false)->Apply(Sizes);
BENCHMARK_CAPTURE(Svq1, Predicted, false, false)->Apply(Sizes);
BENCHMARK_CAPTURE(Svq1, Fast, false, true)->Apply(Sizes);
BENCHMARK(Svq1YardstickJpeg)->Apply(Sizes);

template <int Size, auto FindNearest>
void Svq1CodebookSearch(benchmark::State& state) {
  const auto bytes = macroblocks::RandomPlane({Size, 256}, 1);
  // As a u8 the row wraps from 255 to 0, which keeps it within the plane's 256 rows for any number
  // of iterations.
  u8 row = 0;
  // The vector sought is itself one of the plane's rows, and the search runs over that same plane.
  for (auto _ : state) benchmark::DoNotOptimize(FindNearest(bytes.Row(row++), bytes.first));
}
BENCHMARK(Svq1CodebookSearch<8, PlainFindNearest<8>>);
BENCHMARK(Svq1CodebookSearch<8, FindNearestSse2<8>>);
BENCHMARK(Svq1CodebookSearch<8, FindNearestAvx2<8>>);
BENCHMARK(Svq1CodebookSearch<64, PlainFindNearest<64>>);
BENCHMARK(Svq1CodebookSearch<64, FindNearestSse2<64>>);
BENCHMARK(Svq1CodebookSearch<64, FindNearestAvx2<64>>);

}  // namespace
