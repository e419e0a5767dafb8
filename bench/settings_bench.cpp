/*
 * Measures what the settings component costs: a JPEG frame through it and through the host alone,
 * the loading of stored settings, and a display width that has to be derived. Instances, settings
 * and stored handles are prepared before the loop, except where opening is itself part of what is
 * measured. FrameThroughSettings and FrameThroughHost share the picture of Pixels, the quality and
 * the codec, while the data rate goes to the component only.
 */
#include <benchmark/benchmark.h>

#include "host/component_calls.h"
#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/settings_calls.h"
#include "settings/records.h"
#include "support/scope_exit.h"

// One JPEG frame of 640 x 480 through the settings component, with a data rate to keep, beside the
// same frame through the host alone: the difference is what the settings cost.
namespace {

// Top, left, bottom, right: 480 rows of 640 pixels.
constexpr Rect kBounds{0, 0, 480, 640};
constexpr u32 kQuality = 512;

class Pixels {
 public:
  Pixels() {
    HostOffscreenNew(&world_, 32, &kBounds, nullptr, nullptr, 0);
    u8* pixels = static_cast<u8*>((*Map())->base);
    for (u32 i = 0, random = 1; i < 4 * 640 * 480; ++i) {
      // The u32 arithmetic wraps, and the fixed start of 1 gives the same picture in both
      // benchmarks.
      random = random * 1664525 + 1013904223;
      // A ramp that rises by one every 97 bytes and wraps at 256, with noise from 0 to 15 on top.
      pixels[i] = static_cast<u8>(i / 97 + (random >> 28));
    }
  }
  ~Pixels() { HostOffscreenRelease(world_); }
  PixMapHandle Map() const { return HostOffscreenPixmap(world_); }

 private:
  Offscreen world_ = nullptr;
};

void FrameThroughSettings(benchmark::State& state) {
  const Pixels pixels;
  const Instance settings = HostComponentOpenDefault('scdi', 'imag');
  // Declared after the pixels, so the instance is closed before they are released.
  const ScopeExit close([settings] { HostComponentCloseInstance(settings); });
  const settings::SptlRecord sptl{'jpeg', 0, 24, kQuality};
  const settings::TprlRecord tprl{0, 25 << 16, 0};
  const settings::DratRecord drat{1'000'000, 0, 0, 0};
  // The three records go in before the sequence begins, so that it starts with them.
  CallStdCompressionSetInfo(settings, 'sptl', &sptl);
  CallStdCompressionSetInfo(settings, 'tprl', &tprl);
  CallStdCompressionSetInfo(settings, 'drat', &drat);
  if (CallStdCompressionSequenceBegin(settings, pixels.Map(), nullptr, nullptr) != 0)
    state.SkipWithError("no sequence");
  for (auto _ : state) {
    Handle data;
    u32 size;
    i16 difference;
    CallStdCompressionSequenceFrame(settings, pixels.Map(), nullptr, &data, &size, &difference);
  }
}
BENCHMARK(FrameThroughSettings)->Unit(benchmark::kMicrosecond);

void FrameThroughHost(benchmark::State& state) {
  const Pixels pixels;
  const OwnedHandle description(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  // As large as the picture uncompressed, 1228800 bytes.
  std::vector<u8> data(4 * 640 * 480);
  ImageSequence sequence = nullptr;
  if (HostSequenceCompressBegin(&sequence, pixels.Map(), nullptr, nullptr, nullptr, 24, 'jpeg', 0,
                                kQuality, 0, 0, nullptr, 0, description.Get()) != kSuccess)
    state.SkipWithError("no sequence");
  const ScopeExit end([sequence] { HostSequenceEnd(sequence); });
  for (auto _ : state) {
    u32 size;
    u8 similarity;
    HostSequenceCompressFrame(sequence, pixels.Map(), nullptr, 0, data.data(), &size, &similarity,
                              nullptr);
  }
}
BENCHMARK(FrameThroughHost)->Unit(benchmark::kMicrosecond);

// What an exporter does for each of its tracks, beside the opening alone.
void StoredSettingsLoad(benchmark::State& state) {
  const bool load = state.range(0);
  OwnedHandle flat;
  // This instance only makes the settings to load; it is closed before the timing starts.
  const Instance first = HostComponentOpenDefault('scdi', 'imag');
  CallStdCompressionDefaultsFromPixMap(first, nullptr, 1);
  CallStdCompressionGetInfo(first, 'ssta', flat.Out());
  HostComponentCloseInstance(first);
  // SetInfo takes the address of the handle, so the handle needs a variable.
  const Handle stored = flat.Get();
  for (auto _ : state) {
    const Instance settings = HostComponentOpenDefault('scdi', 'imag');
    if (load) CallStdCompressionSetInfo(settings, 'ssta', &stored);
    HostComponentCloseInstance(settings);
  }
}
BENCHMARK(StoredSettingsLoad)->ArgName("load")->Arg(1)->Arg(0)->Unit(benchmark::kMicrosecond);

// What StdVideo adds: a derived size beside the opening of the compressor that it has to ask, and
// the loading of stored settings beside StdC's.
Instance OpenWithDv(FourCC kind) {
  const Instance settings = HostComponentOpenDefault('scdi', kind);
  const settings::SptlRecord sptl{'dvc ', 0, 24, kQuality};
  constexpr u8 on = 1;
  // The defaults come first, so that the codec and 'uenf' set after them stand. Closing the
  // instance is left to the caller.
  CallStdCompressionDefaultsFromPicture(settings, nullptr, 1);
  CallStdCompressionSetInfo(settings, 'sptl', &sptl);
  CallStdCompressionSetInfo(settings, 'uenf', &on);
  return settings;
}

void VideoDisplayWidth(benchmark::State& state) {
  const Instance video = OpenWithDv('vide');
  // Starts at zero, so a call that writes nothing fails the check for 640 after the loop.
  u32 width = 0;
  for (auto _ : state)
    CallComponentGetProperty(video, 'scdv', 'dedw', sizeof width, &width, nullptr);
  if (width != 640) state.SkipWithError("another width");
  HostComponentCloseInstance(video);
}
BENCHMARK(VideoDisplayWidth);

void VideoCompressorOpened(benchmark::State& state) {
  for (auto _ : state) HostComponentCloseInstance(HostComponentOpenDefault('imco', 'dvc '));
}
BENCHMARK(VideoCompressorOpened);

// The stored settings come from the same instance, so each load sets what it already holds.
void SettingsLoaded(benchmark::State& state, FourCC kind) {
  const Instance settings = OpenWithDv(kind);
  OwnedHandle stored;
  CallStdCompressionGetSettingsAtoms(settings, stored.Out());
  for (auto _ : state) CallStdCompressionSetSettingsAtoms(settings, stored.Get());
  HostComponentCloseInstance(settings);
}
BENCHMARK_CAPTURE(SettingsLoaded, StdVideo, 'vide');
BENCHMARK_CAPTURE(SettingsLoaded, StdC, 'imag');

}  // namespace
