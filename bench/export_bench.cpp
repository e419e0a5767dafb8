/*
 * Two pairs of timings set the movie exporter against the bare work. For compression, Frames
 * serves one uncompressed picture through the exporter's callbacks, while the yardstick copies and
 * compresses the same pixels directly. For copying, a reader instance pulls the samples of a
 * stored movie and a writer instance puts them into a new file, while the yardstick streams the
 * file through a buffer. Results are given per frame, so runs of different lengths can be
 * compared.
 */
#include <benchmark/benchmark.h>

#include <cstring>

#include "export/export_testing.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_offscreen.h"

// What the movie exporter adds to the work that has to be done anyway: compressing and copying a
// frame, or reading and writing its bytes. Items are frames.

namespace {

constexpr i16 kWidth = 1920, kHeight = 1080;

// A source of frames of 32 bits that all are one picture.
struct Frames {
  // Widens three bytes a pixel to four. The copy starts at byte 1 of each pixel, so byte 0 keeps
  // the zero that the vector was filled with: RGB pixel 2, at bytes 6 to 8, lands at bytes 9 to
  // 11.
  explicit Frames(i32 frames) : count(frames), argb(4 * kWidth * kHeight) {
    const std::vector<u8> rgb = TestPicture(kWidth, kHeight, 0);
    for (std::size_t pixel = 0; pixel < argb.size() / 4; ++pixel)
      std::memcpy(&argb[4 * pixel + 1], &rgb[3 * pixel], 3);
  }

  // Property callback of the track: it chooses JPEG at depth 24 and quality 512 and refuses all
  // other questions.
  static Status Answer(void*, i32, FourCC code, void* value) {
    if (code != 'sptl') return kBadParameter;
    *static_cast<settings::SptlRecord*>(value) = {'jpeg', 0, 24, 512};
    return kSuccess;
  }
  // Data callback. It hands out pointers into the Frames object that refCon names, so that object
  // has to outlive the export.
  static Status Fetch(void* refCon, ExportDataRequest* request) {
    Frames& frames = *static_cast<Frames*>(refCon);
    request->data = frames.argb.data();
    request->dataSize = static_cast<u32>(frames.argb.size());
    request->description = frames.description.Get();
    request->descriptionType = 'vide';
    // Each frame lasts one unit of the track's time scale. With a count of 25, times 0 to 24 are
    // served and time 25 ends the track.
    return request->requestedTime < frames.count ? kSuccess : kEndOfData;
  }

  i32 count;
  std::vector<u8> argb;
  OwnedHandle description = NewHandle(TestImageDescription('raw ', kWidth, kHeight, 32));
};

OwnedInstance OpenExporter(Bool8 sequenceRoad) {
  OwnedInstance exporter(HostComponentOpenDefault('spit', 'MooV'));
  CallComponentSetProperty(exporter.Get(), 'spit', 'vseq', 1, &sequenceRoad);
  return exporter;
}

void ExportJpegYardstick(benchmark::State& state) {
  Frames frames(1);
  std::vector<u8> copy(frames.argb.size()), stream(frames.argb.size());
  const Rect bounds{0, 0, kHeight, kWidth};
  OwnedOffscreen world;
  // The offscreen is laid over `copy` instead of owning pixels, so the copy in the loop directly
  // fills what is compressed next.
  HostOffscreenNewFromPixels(world.Out(), 32, &bounds, nullptr, nullptr, 0, copy.data(),
                             4 * kWidth);
  for (auto _ : state) {
    std::ranges::copy(frames.argb, copy.begin());
    // Any status other than zero counts as failure.
    if (HostImageCompress(HostOffscreenPixmap(world.Get()), nullptr, 24, 512, 'jpeg', 0, nullptr, 0,
                          0, nullptr, nullptr, frames.description.Get(), stream.data()))
      state.SkipWithError("not compressed");
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(ExportJpegYardstick)->Unit(benchmark::kMillisecond);

void ExportJpegMovie(benchmark::State& state) {
  const TemporaryFolder folder;
  Frames frames(static_cast<i32>(state.range(1)));
  const OwnedInstance exporter = OpenExporter(state.range(0) != 0);
  i32 trackId = 0;
  CallMovieExporterAddDataSource(exporter.Get(), 'vide', 25, &trackId, Frames::Answer,
                                 Frames::Fetch, &frames);
  for (auto _ : state)
    if (CallMovieExporterFromDataSources(exporter.Get(), AliasOf(folder / "out").Get(), 'alis'))
      state.SkipWithError("not exported");
  state.SetItemsProcessed(state.iterations() * frames.count);
}
// Four runs, each length with the property 'vseq' off and on. Comparing 25 with 250 frames
// separates a fixed cost per movie from the cost of a frame.
BENCHMARK(ExportJpegMovie)
    ->ArgNames({"sequence", "frames"})
    ->ArgsProduct({{0, 1}, {25, 250}})
    ->Unit(benchmark::kMillisecond);

// A movie file of samples of 20000 bytes.
struct StoredMovie {
  // The samples are labelled 'jpeg' but hold only bytes of 1, which is no JPEG stream. That serves
  // for copying; a path that decoded them would not work.
  explicit StoredMovie(i64 count) {
    const OwnedMovie made = NewTestMovie();
    AddTrackOf(made.get(), 'vide', 600, TestImageDescription('jpeg', 320, 240, 24),
               std::vector<TestSamples>(count, {std::vector<u8>(20000, 1), 24}));
    // The movie kept is the one SaveMovie returns for the file, not the one built in memory, which
    // goes away at the end of this constructor.
    movie = SaveMovie(made.get(), folder / "in");
  }

  TemporaryFolder folder;
  OwnedMovie movie;
};

void ExportCopyYardstick(benchmark::State& state) {
  const StoredMovie stored(state.range(0));
  std::vector<char> buffer(20000);
  for (auto _ : state) {
    std::ifstream in(stored.folder / "in", std::ios::binary);
    std::ofstream out(stored.folder / "out", std::ios::binary);
    while (in.read(buffer.data(), std::ssize(buffer))) out.write(buffer.data(), std::ssize(buffer));
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ExportCopyYardstick)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

void ExportCopiedSamples(benchmark::State& state) {
  const StoredMovie stored(state.range(0));
  const OwnedInstance reader = OpenExporter(false), writer = OpenExporter(true);
  i32 scale = 0, trackId = 0;
  DataPropertyProc property = nullptr;
  DataFetchProc fetch = nullptr;
  void* source = nullptr;
  CallMovieExporterNewGetDataProc(reader.Get(), 'vide', &scale, stored.movie.get(), nullptr, 0,
                                  INT32_MAX, &property, &fetch, &source);
  // Refuses every property, so the writer is never told of a codec to compress with. This is what
  // sets this timing apart from ExportJpegMovie.
  const auto namesNoCodec = [](void*, i32, FourCC, void*) { return kBadParameter; };
  CallMovieExporterAddDataSource(writer.Get(), 'vide', scale, &trackId, namesNoCodec, fetch,
                                 source);
  for (auto _ : state)
    if (CallMovieExporterFromDataSources(writer.Get(), AliasOf(stored.folder / "out").Get(),
                                         'alis'))
      state.SkipWithError("not exported");
  // The writer fetches through these callbacks in every pass, so they are released only after the
  // last one.
  CallMovieExporterDisposeGetDataProc(reader.Get(), property, fetch, source);
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
// At 20000 bytes a sample these are 10 MB and 100 MB of sample data.
BENCHMARK(ExportCopiedSamples)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace
