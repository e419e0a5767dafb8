#include <benchmark/benchmark.h>

#include <cstring>

#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

// Movies of more and more samples, each of another size than the one before: the time a sample
// (items a second) must not grow with their number. The yardstick copies the file's bytes in
// memory.
//
// From about 30 MB on the C library takes fresh pages for each run; MALLOC_MMAP_MAX_=0 and
// MALLOC_TRIM_THRESHOLD_=2000000000 in the environment show the times without that.

namespace {

class LongMovie {
 public:
  explicit LongMovie(i64 count) {
    std::vector<TestSamples> samples;
    for (i64 i = 0; i < count; ++i)
      samples.push_back({std::vector<u8>(8 + i % 17), 24, 1, static_cast<u16>(i % 12 != 0)});
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('rpza', 4, 4, 16), samples);
    SaveMovie(movie.get(), Path());
  }

  std::filesystem::path Path() const { return folder_ / "long.mov"; }

 private:
  TemporaryFolder folder_;
};

template <class Work>
void TimeSamples(benchmark::State& state, Work work) {
  for (auto _ : state) work();
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Counts(benchmark::internal::Benchmark* timing) {
  timing->ArgName("samples")->Arg(10000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
}

void MovieBytesCopy(benchmark::State& state) {
  const std::vector<u8> file(file_size(LongMovie(state.range(0)).Path()), 1);
  std::vector<u8> copy(file.size());
  TimeSamples(state, [&] {
    std::memcpy(copy.data(), file.data(), file.size());
    benchmark::ClobberMemory();
  });
}
BENCHMARK(MovieBytesCopy)->Apply(Counts);

void MovieOpen(benchmark::State& state) {
  const LongMovie file(state.range(0));
  TimeSamples(state, [&] { OpenMovieFile(file.Path()); });
}
BENCHMARK(MovieOpen)->Apply(Counts);

void MovieWalkByNextTimes(benchmark::State& state) {
  const LongMovie file(state.range(0));
  const OwnedMovie movie = OpenMovieFile(file.Path());
  const Track track = HostMovieGetTrackAt(movie.get(), 1);
  TimeSamples(state, [track] {
    for (i32 time = 0; time != -1;)
      HostTrackFindNextTime(track, kNextSample, time, 1, &time, nullptr);
  });
}
BENCHMARK(MovieWalkByNextTimes)->Apply(Counts);

void MovieFlatten(benchmark::State& state) {
  const LongMovie file(state.range(0));
  const OwnedMovie movie = OpenMovieFile(file.Path());
  TimeSamples(state, [&] { SaveMovie(movie.get(), file.Path().replace_filename("flat.mov")); });
}
BENCHMARK(MovieFlatten)->Apply(Counts);

}  // namespace
