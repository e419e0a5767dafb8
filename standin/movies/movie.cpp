/*
 * Builds and changes the tree of movie, tracks and media, and works out where tracks appear.
 * Parents own their children, which refer back to them, so a record must not outlive its parent.
 * Boxes are computed anew on each call: a track's size is rounded to whole pixels and mapped by
 * its own matrix and then the movie's, and a movie's box surrounds those of its seen tracks.
 */
#include "standin/movies/movie.h"

#include <algorithm>

#include "standin/data/data_reference.h"
#include "support/numbers.h"

namespace {

bool IsEnabledWith(const TrackRecord& track, FourCC characteristic) {
  return track.enabled && track.media && HasCharacteristic(*track.media, characteristic);
}

// Halves go up: 1.5 becomes 2. The sum is made in 64 bits, as the largest Fixed would overflow; it
// gives 32768, which is cut to 32767.
i16 Rounded(Fixed size) { return Saturate<i16>((i64{size} + kFixedOne / 2) >> 16); }

}  // namespace

OwnedObject<MovieRecord> NewMovieRecord() {
  OwnedObject<MovieRecord> movie(NewObject<MovieRecord>());
  if (movie) movie->userData.reset(NewObject<UserDataRecord>());
  return movie && movie->userData ? std::move(movie) : nullptr;
}

TrackRecord* AddTrack(MovieRecord& movie, i32 id) {
  OwnedObject<TrackRecord> track(NewObject<TrackRecord>(movie, id));
  if (!track) return nullptr;
  // Stays above each id given, in whatever order they come: 7 and then 3 leave 8.
  movie.nextTrackId = std::max(movie.nextTrackId, id + 1);
  return movie.tracks.emplace_back(std::move(track)).get();
}

MediaRecord* AddMedia(TrackRecord& track, FourCC type, i32 timeScale, SharedPlace place) {
  if (!place) place = std::make_shared<OwnMemoryPlace>();
  track.media.reset(NewObject<MediaRecord>(track, type, timeScale, std::move(place)));
  return track.media.get();
}

Status SetDefaultReference(MovieRecord& movie, Handle dataRef, FourCC type, PlaceAccess access) {
  DataReference reference;
  if (const Status status = ReadDataReference(dataRef, type, reference)) return status;
  // Whatever can fail comes before the first assignment, so a failure leaves the old default
  // whole.
  HeapHandle copy(DuplicateHandle(dataRef));
  if (!copy) return kOutOfMemory;
  movie.defaultPlace = PlaceOf(reference, access);
  movie.defaultReference = std::move(copy);
  movie.defaultReferenceType = type;
  return kSuccess;
}

void RemoveTrack(TrackRecord& track) {
  auto& tracks = track.movie.tracks;
  for (const auto& other : tracks)
    for (auto& [kind, ids] : other->references) std::erase(ids, track.id);
  const auto position = std::ranges::find(tracks, &track, &OwnedObject<TrackRecord>::get);
  // Held until the function returns, so that the track is destroyed only after the list is in
  // order again. `track` is not to be used after that.
  const OwnedObject<TrackRecord> removed = std::move(*position);
  tracks.erase(position);
}

TrackRecord* TrackById(const MovieRecord& movie, i32 id) {
  const auto found = std::ranges::find(movie.tracks, id, &TrackRecord::id);
  return found == movie.tracks.end() ? nullptr : found->get();
}

bool IsSeen(const TrackRecord& track) { return IsEnabledWith(track, 'eyes'); }

bool IsHeard(const TrackRecord& track) { return IsEnabledWith(track, 'ears'); }

Rect RectOf(const TrackRecord& track) {
  return {0, 0, Rounded(track.height), Rounded(track.width)};
}

Matrix DisplayMatrixOf(const TrackRecord& track) {
  return MatrixProduct(track.matrix, track.movie.matrix);
}

Rect BoxOf(const TrackRecord& track) {
  Rect box = RectOf(track);
  const Matrix matrix = DisplayMatrixOf(track);
  MapRectByMatrix(&matrix, &box);
  return box;
}

Rect BoxOf(const MovieRecord& movie) {
  // Stays without a value until the first seen box. Starting from an empty rectangle would stretch
  // the result to the origin: a lone box at left 100 would begin at 0.
  std::optional<Rect> all;
  for (const auto& track : movie.tracks) {
    const Rect box = BoxOf(*track);
    if (!IsSeen(*track) || IsEmpty(box)) continue;
    const Rect before = all.value_or(box);
    all = Rect{std::min(before.top, box.top), std::min(before.left, box.left),
               std::max(before.bottom, box.bottom), std::max(before.right, box.right)};
  }
  return all.value_or(Rect{});
}
