#include <memory>

#include "bench/video_timing.h"
#include "codecs/h263/encoder.h"

// H.263 at quality 512 beside JPEG at the bytes of its first frame. The argument is the width.
namespace {

h263::PictureFormat FormatOf(const benchmark::State& state) {
  return state.range(0) == h263::kCif.width ? h263::kCif : h263::kQcif;
}

// A function that compresses the next frame of a sequence, and answers its bytes.
auto Sequence(h263::PictureFormat format, h263::FrameRequest request) {
  request.spatialQuality = 512;
  return [request, encoder = std::make_unique<h263::Encoder>(format),
          buffer = std::vector<u8>(4 * format.LumaSamples())](const film::Frame& frame) mutable {
    request.source = frame.Pixels();
    h263::CodedFrame coded;
    encoder->Encode(request, h263::Refresh::kByKeyFrames, buffer, coded);
    ++request.number;
    return coded.size;
  };
}

void H263(benchmark::State& state, const h263::FrameRequest& request) {
  const h263::PictureFormat format = FormatOf(state);
  TimeFrames(state, TimedFilm(format.width, format.height), Sequence(format, request));
}

void H263YardstickJpeg(benchmark::State& state) {
  const h263::PictureFormat format = FormatOf(state);
  const std::vector<film::Frame> frames = TimedFilm(format.width, format.height);
  TimeJpegYardstick(state, frames, Sequence(format, {})(frames[0]));
}

void BothSizes(benchmark::internal::Benchmark* timing) {
  timing->Arg(h263::kQcif.width)->Arg(h263::kCif.width)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(H263, KeyFrames, {.forcesKeyFrame = true})->Apply(BothSizes);
BENCHMARK_CAPTURE(H263, Fast, {.fast = true})->Apply(BothSizes);
BENCHMARK_CAPTURE(H263, Thorough, {})->Apply(BothSizes);
BENCHMARK_CAPTURE(H263, FastAt384kbit, {.dataRate = {{384000, 0.04}}, .fast = true})
    ->Apply(BothSizes);
// The smaller size stays below such a rate at this quality.
BENCHMARK_CAPTURE(H263, ThoroughAt64kbit, {.dataRate = {{64000, 0.04}}})
    ->Arg(h263::kCif.width)
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(H263YardstickJpeg)->Apply(BothSizes);

}  // namespace
