#include "host/handle_bytes.h"
#include "standin/movies/file/flattening.h"
#include "standin/movies/file/movie_storage.h"
#include "standin/movies/movie_testing.h"
#include "standin/movies/movie_times.h"
#include "support/fuzz_target.h"

// Opens any bytes as a movie file, without the host's routines, and uses the movie.

namespace {

using namespace movie_file;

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

// Null when it would be large, or samples are missing.
SharedPlace Flattened(const MovieRecord& movie) {
  for (const auto& track : movie.tracks)
    if (track->media && track->media->samples.Count() > 2000) return nullptr;
  const auto anyPackets = [](std::span<const u8>, PacketSize& size) {
    size = {64, 34};
    return kSuccess;
  };
  FlatFile flat;
  if (flat.Plan(movie, anyPackets) != kSuccess) return nullptr;
  const SharedPlace file = std::make_shared<OwnMemoryPlace>();
  Check(flat.WriteTo(*file, [](Fixed) { return kSuccess; }) == kSuccess);
  return file;
}

std::vector<u8> BytesOf(DataPlace& place) {
  u64 size;
  place.Size(size);
  std::vector<u8> bytes(size);
  place.Read(0, bytes);
  return bytes;
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  OwnedObject<MovieRecord> movie, again;
  if (OpenMovie(std::make_shared<PointerPlace>(std::span(data, size)), movie) != kSuccess) return 0;
  BoxOf(*movie);
  NextPicture(*movie, DurationOf(*movie) / 2, Direction::kBackward);
  for (const auto& track : movie->tracks) Walk(*track);

  if (const SharedPlace saved = Flattened(*movie)) {
    Check(OpenMovie(saved, again) == kSuccess);
    Check(BytesOf(*Flattened(*again)) == BytesOf(*saved));
  }
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  const OwnedHandle file(HostHandleNewA(0));
  const OwnedMovie flat(HostMovieFlattenToDataRef(VariedTestMovie().get(), 0,
                                                  ReferenceTo(file.Get()).Get(), 'hndl', 0, -1, 0));
  Check(flat != nullptr);
  const std::span<const u8> bytes = HandleBytes(file.Get());
  return {{bytes.begin(), bytes.end()}};
}
