#include <benchmark/benchmark.h>

#include "host/component_calls.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "standin/movies/movie_testing.h"

// Opening, drawing and cancelling the movie exporter's dialog. A movie of a hundred samples in each
// track is the yardstick for one of a million: the dialog neither walks nor decodes them.

namespace {

void ExportDialogOpenAndCancel(benchmark::State& state) {
  std::vector<TestSamples> frames;
  for (i64 i = 0; i < state.range(0); ++i) frames.push_back({std::vector<u8>(8 + i % 17), 24});
  const OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('rpza', 320, 240, 16), frames);
  AddSoundTrack(movie.get(), TestTone(static_cast<i32>(state.range(0))));

  const OwnedInstance exporter(HostComponentOpenDefault('spit', 'MooV'));
  const Bool8 audioSettings = state.range(1) != 0;
  CallComponentSetProperty(exporter.Get(), 'spit', 'hrau', sizeof audioSettings, &audioSettings);
  for (auto _ : state) {
    Bool8 cancelled = false;  // for lack of input
    CallMovieExporterDoUserDialog(exporter.Get(), movie.get(), nullptr, 0, 0, &cancelled);
    if (!cancelled) state.SkipWithError("no dialog appeared");
  }
}
BENCHMARK(ExportDialogOpenAndCancel)
    ->ArgNames({"samples", "hrau"})
    ->ArgsProduct({{100, 1000000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

}  // namespace
