/*
 * Measures the export of a movie of 100 frames through three exporters, and the same kind of work
 * done by hand. SourceFrames makes the input for both: a Recoder turns raw test pictures into
 * 'rpza' frames. ExportPictures puts them in a movie and hands it to the exporter with the
 * settings that its caller built, while DecodeAndCompressForAvi feeds them to another Recoder for
 * 'dmb1'.
 */
#include <benchmark/benchmark.h>

#include "formats/decoded_picture.h"
#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "settings/records.h"
#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

// A movie of 'rpza' frames to an AVI file of 'dmb1', to JPEG images and to an FLC animation. The
// yardstick decodes and compresses the same frames from memory, and keeps nothing.
namespace {

constexpr i16 kWidth = 640, kHeight = 480;
constexpr i32 kFrames = 100;

OwnedInstance SettingsFor(FourCC codec) {
  OwnedInstance instance(HostComponentOpenDefault('scdi', 'imag'));
  // 'rpza' gets a depth of 16, other codecs get 24.
  const settings::SptlRecord spatial{codec, 0, static_cast<i16>(codec == 'rpza' ? 16 : 24), 512};
  const settings::TprlRecord temporal{0, 25 << 16, 0};
  CallStdCompressionSetInfo(instance.Get(), 'sptl', &spatial);
  CallStdCompressionSetInfo(instance.Get(), 'tprl', &temporal);
  return instance;
}

// Decodes and compresses frames of one description.
class Recoder {
 public:
  Recoder(std::span<const u8> description, FourCC codec) : compressor_(SettingsFor(codec)) {
    // The picture has to begin before the sequence, which is given its pixel map. Decode then
    // draws each frame into those pixels, from where the sequence compresses them.
    picture_.Begin(NewHandle(description).Get(), {}, {kWidth, kHeight});
    CallStdCompressionSequenceBegin(compressor_.Get(), picture_.Pixels(), nullptr, nullptr);
  }

  // Returns an empty span if either step fails; a failed decode keeps the compressor from running.
  // Otherwise the span views the handle's bytes and is no copy, so a caller that keeps the frame
  // must copy it before the next call.
  std::span<const u8> operator()(std::span<const u8> frame) {
    Handle data = nullptr;
    u32 size = 0;
    i16 flags = 0;
    if (picture_.Decode(frame) ||
        CallStdCompressionSequenceFrame(compressor_.Get(), picture_.Pixels(), nullptr, &data, &size,
                                        &flags))
      return {};
    return HandleBytes(data).first(size);
  }

 private:
  // Declared before the compressor, so it is destroyed after it and the pixels outlive the
  // sequence that uses them.
  formats::DecodedPicture picture_;
  OwnedInstance compressor_;
};

std::vector<u8> SourceDescription() { return TestImageDescription('rpza', kWidth, kHeight, 16); }

std::vector<TestSamples> SourceFrames() {
  Recoder recode(TestImageDescription('raw ', kWidth, kHeight, 24), 'rpza');
  std::vector<TestSamples> frames;
  for (i32 number = 0; number < kFrames; ++number) {
    const std::span<const u8> frame = recode(TestPicture(kWidth, kHeight, number));
    // The bytes are copied out of the handle. 24 units at 600 a second make 25 frames a second, as
    // in SettingsFor.
    frames.push_back({{frame.begin(), frame.end()}, 24});
  }
  return frames;
}

void DecodeAndCompressForAvi(benchmark::State& state) {
  const std::vector<TestSamples> frames = SourceFrames();
  for (auto _ : state) {
    // Opened anew for each iteration, so the set-up is measured along with the 100 frames.
    Recoder recode(SourceDescription(), 'dmb1');
    for (const TestSamples& frame : frames)
      if (recode(frame.bytes).empty()) state.SkipWithError("not compressed");
  }
}
BENCHMARK(DecodeAndCompressForAvi)->Unit(benchmark::kMillisecond);

void ExportPictures(benchmark::State& state, FourCC type, const OwnedHandle& settings) {
  const OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'vide', 600, SourceDescription(), SourceFrames());
  const OwnedInstance exporter(HostComponentOpenDefault('spit', type));
  CallMovieExporterSetSettings(exporter.Get(), settings.Get());
  const TemporaryFolder folder;
  const OwnedHandle file = AliasOf(folder / "out");
  for (auto _ : state)
    if (const ComponentResult result = CallMovieExporterToDataRef(
            exporter.Get(), file.Get(), 'alis', movie.get(), nullptr, 0, INT32_MAX))
      state.SkipWithError(std::to_string(result).c_str());
}

void ExportAvi(benchmark::State& state) {
  OwnedHandle settings;
  CallStdCompressionGetSettingsAtoms(SettingsFor('dmb1').Get(), settings.Out());
  HostAtomAddChild(settings.Get(), 0, 'envi', 1, 0, 0, nullptr);
  ExportPictures(state, 'VfW ', settings);
}
BENCHMARK(ExportAvi)->Unit(benchmark::kMillisecond);

void ExportJpegImages(benchmark::State& state) {
  OwnedHandle settings;
  HostAtomContainerCreate(settings.Out());
  // Four bytes, without the literal's terminating zero.
  HostAtomAddChild(settings.Get(), 0, 'ftyp', 1, 0, 4, "JPEG");
  ExportPictures(state, 'grex', settings);
}
BENCHMARK(ExportJpegImages)->Unit(benchmark::kMillisecond);

void ExportFlc(benchmark::State& state) { ExportPictures(state, 'FLI ', {}); }
BENCHMARK(ExportFlc)->Unit(benchmark::kMillisecond);

}  // namespace
