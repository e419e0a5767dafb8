#include "host/handle_bytes.h"
#include "host/media_handler_calls.h"
#include "standin/movies/movie_testing.h"
#include "standin/movies/movie_times.h"
#include "support/fuzz_target.h"

// Has the host open any bytes as a movie file, and uses the movie: the handlers of timecode tracks
// are the library's.

namespace {

constexpr int kSteps = 40;

void Check(bool holds) {
  if (!holds) __builtin_trap();
}

// Walking must always get on, and what a time shows must be what its span began with.
void Walk(const TrackRecord& track) {
  std::vector<u8> bytes;
  i64 time = -1;
  for (int step = 0; step < kSteps; ++step) {
    const auto span = NextSampleOrGap(track, time, Direction::kForward);
    if (!span) return;
    Check(span->begin > time && span->Length() > 0);
    time = span->begin;
    const auto first = SampleShownAt(track, time), last = SampleShownAt(track, span->end - 1);
    Check(first.has_value() == last.has_value() && (!first || first->first == last->first));
    if (first) ReadSamples(*track.media, first->first, 1, bytes);
  }
}

OwnedMovie Opened(const OwnedHandle& file) {
  Movie movie = nullptr;
  HostMovieFromDataRef(&movie, 0, nullptr, ReferenceTo(file.Get()).Get(), 'hndl');
  return OwnedMovie(movie);
}

// The movie in another file; nothing when it would be large, or samples are missing.
OwnedHandle Flattened(Movie movie) {
  for (const auto& track : movie->tracks)
    if (track->media && track->media->samples.Count() > 2000) return {};
  OwnedHandle file = NewHandle({});
  const OwnedMovie flat(
      HostMovieFlattenToDataRef(movie, 0, ReferenceTo(file.Get()).Get(), 'hndl', 0, -1, 0));
  return flat ? std::move(file) : OwnedHandle();
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const OwnedHandle file = NewHandle({data, size});
  const OwnedMovie movie = Opened(file);
  if (!movie) return 0;
  BoxOf(*movie);
  NextPicture(*movie, DurationOf(*movie) / 2, Direction::kBackward);
  for (const auto& track : movie->tracks) Walk(*track);

  if (const OwnedHandle saved = Flattened(movie.get())) {
    const OwnedMovie again = Opened(saved);
    Check(again != nullptr);
    Check(std::ranges::equal(HandleBytes(Flattened(again.get()).Get()), HandleBytes(saved.Get())));
  }
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  const OwnedMovie movie = VariedTestMovie();
  const TimecodeSampleDesc timecode{sizeof timecode, 'tmcd', {}, {0, 600, 24, 25, 0}};
  const auto* description = reinterpret_cast<const u8*>(&timecode);
  AddTrackOf(movie.get(), 'tmcd', 600, {description, sizeof timecode}, {{{0, 0, 0, 0}, 600}});
  const OwnedHandle file = Flattened(movie.get());
  const std::span<const u8> bytes = HandleBytes(file.Get());
  Check(!bytes.empty());
  return {{bytes.begin(), bytes.end()}};
}
