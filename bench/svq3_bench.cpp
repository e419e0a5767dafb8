/*
 * Whole frames go through Sequence, which holds the film, the encoder and the output buffer, so
 * that one encoder sees the frames in order. Svq3 passes the request that selects key frames,
 * prediction or the fast search. The kernels are then timed apart from the encoder on small fixed
 * inputs. For the planes and the edge filter LimitCpu sets the level, while the transform picks
 * its form by a flag.
 */
#include "bench/video_timing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq3/edge_filter.h"
#include "codecs/svq3/encoder.h"
#include "codecs/svq3/transform.h"
#include "support/cpu.h"

// SVQ3 at quality 512 beside JPEG at the bytes of its key frames, and its kernels beside their
// plain forms.
namespace {

using namespace svq3;

class Sequence {
 public:
  Sequence(int width, int height)
      : frames(TimedFilm(width, height)),
        encoder_(width, height, settings_),
        buffer_(LargestFrame(width, height)) {}

  // The request is taken by value, so that the source and quality can be filled in for each frame
  // while the benchmark's own request stays as it was. Only the size is returned; the next call
  // reuses buffer_.
  std::size_t Compress(const film::Frame& frame, FrameRequest request) {
    request.source = frame.Pixels();
    request.rate.quality = 50;
    CodedFrame coded;
    encoder_.Encode(request, settings_, buffer_, coded);
    return coded.size;
  }

  const std::vector<film::Frame> frames;

 private:
  // Must stay declared before encoder_, whose constructor reads it: members are initialized in the
  // order of their declaration.
  Settings settings_;
  Encoder encoder_;
  std::vector<u8> buffer_;
};

void Svq3(benchmark::State& state, const FrameRequest& request) {
  Sequence sequence(state.range(0), state.range(1));
  TimeFrames(state, sequence.frames,
             [&](const film::Frame& frame) { return sequence.Compress(frame, request); });
}

void Svq3YardstickJpeg(benchmark::State& state) {
  Sequence sequence(state.range(0), state.range(1));
  // The empty request forces nothing, but a new encoder has no earlier frame to predict from.
  TimeJpegYardstick(state, sequence.frames, sequence.Compress(sequence.frames[0], {}));
}

void Sizes(benchmark::internal::Benchmark* timing) {
  timing->Args({352, 288})->Args({640, 480})->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(Svq3, KeyFrames, {.forcesKeyFrame = true})->Apply(Sizes);
BENCHMARK_CAPTURE(Svq3, Predicted, {})->Apply(Sizes);
BENCHMARK_CAPTURE(Svq3, FastSearch, {.fast = true})->Apply(Sizes);
BENCHMARK(Svq3YardstickJpeg)->Apply(Sizes);

// One block there and back.
void Svq3Transform(benchmark::State& state, bool plain) {
  const auto plane = macroblocks::RandomPlane({8, 4}, 1);
  // The plane is 8 samples wide: its left 4x4 block is the source, its right one the picture
  // shown. The latter is written in each iteration, so the next one starts from that result.
  const Samples source = plane, shown = plane.At(4, 0);
  for (auto _ : state) {
    if (plain) {
      Coefficients block;
      // Index i runs along rows of four: 6 is row 1, column 2.
      for (int i = 0; i < 16; ++i) block[i] = source.Row(i / 4)[i % 4] - shown.Row(i / 4)[i % 4];
      block = InverseTransform(Transform(block));
      for (int i = 0; i < 16; ++i) {
        u8& sample = shown.Row(i / 4)[i % 4];
        // The sum can leave the range of a byte: 250 + 10 is stored as 255.
        sample = static_cast<u8>(std::clamp(sample + block[i], 0, 255));
      }
    } else {
      AddInverseTransform(TransformDifference(source, shown), shown);
    }
  }
}
BENCHMARK_CAPTURE(Svq3Transform, Plain, true);
BENCHMARK_CAPTURE(Svq3Transform, Sse2, false);

constexpr macroblocks::PictureLayout kCif{352, 288, ReferencePicture::kBorder};

void Svq3SubPelPlanes(benchmark::State& state, Cpu level) {
  const auto limit = LimitCpu(level);
  const macroblocks::OwnedPicture picture(kCif);
  std::vector<u8> memory(ReferencePicture::kSubPelPlanes * kCif.Luma().SampleCount());
  // The constructor does the work that is timed. Its memory is allocated before the loop and used
  // again each time.
  for (auto _ : state) ReferencePicture(picture, memory, true);
}
BENCHMARK_CAPTURE(Svq3SubPelPlanes, Plain, Cpu::kPlain)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Svq3SubPelPlanes, Avx2, Cpu::kAvx2)->Unit(benchmark::kMicrosecond);

void Svq3EdgeFilter(benchmark::State& state, Cpu level) {
  const auto limit = LimitCpu(level);
  const macroblocks::OwnedPicture picture(kCif);
  for (auto _ : state) FilterEdges(picture, 20);
}
BENCHMARK_CAPTURE(Svq3EdgeFilter, Plain, Cpu::kPlain)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Svq3EdgeFilter, Avx2, Cpu::kAvx2)->Unit(benchmark::kMicrosecond);

}  // namespace
