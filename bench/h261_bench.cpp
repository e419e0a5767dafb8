/*
 * A sequence bundles the test film, one encoder and its output buffer, all sized from the picture
 * format. The timings feed it film frames one after another and differ only in the request they
 * pass: forced key frames, prediction, or prediction under a data rate. The yardstick takes its
 * byte target from a first compressed frame.
 */
#include <memory>

#include "bench/video_timing.h"
#include "codecs/h261/encoder.h"

// H.261 at quality 512 beside JPEG at the bytes of its key frames. The argument is the width.
namespace {

class Sequence {
 public:
  // Any width other than that of kCif selects kQcif. The format has to be initialized first, since
  // the film, the encoder and the buffer are sized from it.
  explicit Sequence(const benchmark::State& state)
      : format_(state.range(0) == h261::kCif.width ? h261::kCif : h261::kQcif),
        frames_(TimedFilm(format_.width, format_.height)),
        encoder_(std::make_unique<h261::Encoder>(format_)),
        buffer_(4 * format_.LumaSamples()) {}

  const std::vector<film::Frame>& Frames() const { return frames_; }

  // The request is taken by value, so filling it in leaves the caller's template unchanged for the
  // next frame.
  std::size_t Compress(const film::Frame& frame, h261::FrameRequest request) {
    request.source = frame.Pixels();
    // Counts on across calls, even when the film starts over, so the encoder sees rising numbers.
    request.number = number_++;
    request.spatialQuality = 512;
    h261::CodedFrame coded;
    encoder_->Encode(request, buffer_, coded);
    return coded.size;
  }

 private:
  h261::PictureFormat format_;
  std::vector<film::Frame> frames_;
  std::unique_ptr<h261::Encoder> encoder_;
  std::vector<u8> buffer_;
  i32 number_ = 0;
};

void H261(benchmark::State& state, const h261::FrameRequest& request) {
  Sequence sequence(state);
  TimeFrames(state, sequence.Frames(),
             [&](const film::Frame& frame) { return sequence.Compress(frame, request); });
}

void H261YardstickJpeg(benchmark::State& state) {
  Sequence sequence(state);
  // A new encoder has no earlier picture to predict from, so the size of this first frame is that
  // of a key frame.
  TimeJpegYardstick(state, sequence.Frames(), sequence.Compress(sequence.Frames()[0], {}));
}

void BothSizes(benchmark::internal::Benchmark* timing) {
  timing->Arg(h261::kQcif.width)->Arg(h261::kCif.width)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(H261, KeyFrames, {.forcesKeyFrame = true})->Apply(BothSizes);
BENCHMARK_CAPTURE(H261, Predicted, {})->Apply(BothSizes);
BENCHMARK_CAPTURE(H261, PredictedAt384kbit, {.dataRate = {{384000, 0.04}}})->Apply(BothSizes);
BENCHMARK(H261YardstickJpeg)->Apply(BothSizes);

}  // namespace
