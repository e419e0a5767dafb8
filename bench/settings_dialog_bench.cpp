/*
 * Measures a change in the settings dialogs from the input to the next drawing. The dialog runs
 * its own loop, so the benchmark's iterations are driven from inside it: a callback posted before
 * the dialog opens asks KeepRunning, posts the next input and posts itself again.
 * SliderStepThroughHost and VideoPreviewCopy do the bare work in ordinary loops for comparison.
 */
#include <benchmark/benchmark.h>

#include <array>

#include "codecs/film_testing.h"
#include "host/images.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"
#include "host/owned_offscreen.h"
#include "host/rectangles.h"
#include "host/settings_calls.h"
#include "settings/film_picture_testing.h"
#include "settings/records.h"
#include "standin/dialog_orders.h"

// One step of the quality slider in the settings dialog, with test images of 1 and 12 megapixels,
// beside compressing and decompressing the preview's buffer through the host alone.
namespace {

constexpr int kBufferWidth = 3 * 242, kBufferHeight = 3 * 182;

// Each has the same pixels in its top left corner, which is where the preview begins.
class Image {
 public:
  Image(int width, int height) {
    const Rect bounds = RectOfSize(width, height);
    HostOffscreenNew(world_.Out(), 32, &bounds, nullptr, nullptr, 0);
    const film::Frame corner = film::Film(kBufferWidth, kBufferHeight, 0);
    // Row by row, because the film and the pixel map may have different row lengths. The image
    // must be at least 726 x 546, which 1152 x 864 and 4000 x 3000 are.
    for (int y = 0; y < kBufferHeight; ++y)
      std::copy_n(&corner.bytes[y * corner.RowBytes()], corner.RowBytes(),
                  static_cast<u8*>((*Map())->base) + y * HostPixmapRowBytes(*Map()));
  }
  PixMapHandle Map() const { return HostOffscreenPixmap(world_.Get()); }

 private:
  OwnedOffscreen world_;
};

// Even steps give 512 and odd ones 520, so no step repeats the quality before it.
u32 QualityAt(int step) { return 512 + step % 2 * 8; }

struct Steps {
  benchmark::State& state;
  int done = 0;

  // Between two steps, when all is drawn.
  static void Next(Dialog, void* refCon) {
    Steps& self = *static_cast<Steps*>(refCon);
    // Ends one iteration and starts the next. Once it returns false nothing more is posted, and
    // the chain of callbacks stops.
    if (!self.state.KeepRunning()) return;
    // The first hit is QualityAt(1) = 520, a change from the 512 that the dialog opened with. The
    // look is posted after the hit, so that it follows its drawing.
    StandInPostHit(7, static_cast<i16>(QualityAt(++self.done)));
    StandInPostLook(Next, &self);
  }
};

void SliderStep(benchmark::State& state) {
  constexpr i16 kOwnSize = 1;
  constexpr Rect corner{0, 0, 2, 2};
  const int width = static_cast<int>(state.range(0));
  const Image image(width, width * 3 / 4);
  const OwnedInstance settings(HostComponentOpenDefault('scdi', 'imag'));
  const settings::SptlRecord sptl{'jpeg', 0, 24, QualityAt(0)};
  CallStdCompressionSetInfo(settings.Get(), 'sptl', &sptl);
  CallStdCompressionSetTestImagePixMap(settings.Get(), image.Map(), &corner, kOwnSize);
  // The callback gets a pointer to this local, which lives on while the request below runs the
  // dialog. The look has to be posted before that request, as the steps are taken inside it.
  Steps steps{state};
  StandInPostLook(Steps::Next, &steps);
  CallStdCompressionRequestImageSettings(settings.Get());
}
BENCHMARK(SliderStep)->Arg(1152)->Arg(4000)->Unit(benchmark::kMicrosecond);

void SliderStepThroughHost(benchmark::State& state) {
  const Image source(kBufferWidth, kBufferHeight), result(kBufferWidth, kBufferHeight);
  const OwnedHandle description(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  std::vector<u8> data(4 * kBufferWidth * kBufferHeight);
  int step = 0;
  // Decompressing reads the data and the description that compressing has just written; if
  // compressing fails it is left out.
  for (auto _ : state)
    if (HostImageCompress(source.Map(), nullptr, 24, QualityAt(++step), 'jpeg', 0, nullptr, 0, 0,
                          nullptr, nullptr, description.Get(), data.data()) ||
        HostImageDecompress(data.data(), description.Get(), result.Map(), nullptr, nullptr, 0,
                            nullptr))
      state.SkipWithError("no image");
}
BENCHMARK(SliderStepThroughHost)->Unit(benchmark::kMicrosecond);

// The same in the dialog for video, whose preview goes through a session and has 1.3 times the
// pixels; and dragging it within what is compressed, beside a copy of the pixels that it shows.
struct VideoSteps {
  benchmark::State& state;
  std::array<CString, 2> steps;
  int done = 0;

  static void Next(Dialog, void* refCon) {
    VideoSteps& self = *static_cast<VideoSteps*>(refCon);
    if (!self.state.KeepRunning()) return;
    StandInPostSteps(self.steps[self.done++ % 2]);
    StandInPostLook(Next, &self);
  }
};

void VideoDialogStep(benchmark::State& state, std::array<CString, 2> twoSteps) {
  constexpr i16 kOwnSize = 1;
  const int width = static_cast<int>(state.range(0));
  film::Frame image = film::Film(width, width * 3 / 4, 0);
  const OwnedHandle picture = PictureOf(image);
  const OwnedInstance settings(HostComponentOpenDefault('scdi', 'vide'));
  const settings::SptlRecord sptl{'jpeg', 0, 24, QualityAt(0)};
  CallStdCompressionSetInfo(settings.Get(), 'sptl', &sptl);
  CallStdCompressionSetTestImagePicture(settings.Get(), picture.Get(), nullptr, kOwnSize);
  VideoSteps steps{state, twoSteps};
  StandInPostLook(VideoSteps::Next, &steps);
  CallStdCompressionRequestSequenceSettings(settings.Get());
}
// 520 comes first because the dialog opens with 512.
BENCHMARK_CAPTURE(VideoDialogStep, slider, {"34=520", "34=512"})
    ->Arg(1152)
    ->Arg(4000)
    ->Unit(benchmark::kMicrosecond);
// The second drag undoes the first, so the picture does not wander off over many iterations.
BENCHMARK_CAPTURE(VideoDialogStep, drag, {"50=20,0", "50=-20,0"})
    ->Arg(1152)
    ->Unit(benchmark::kMicrosecond);

void VideoPreviewCopy(benchmark::State& state) {
  const std::vector<u8> shown(4 * 282 * 204, 1);
  std::vector<u8> copy(shown.size());
  for (auto _ : state) {
    std::copy(shown.begin(), shown.end(), copy.begin());
    // Tells the compiler that the copy is seen from outside, so the clobber keeps its bytes from
    // being optimised away.
    benchmark::DoNotOptimize(copy.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(VideoPreviewCopy)->Unit(benchmark::kMicrosecond);

}  // namespace
