/*
 * Asks the host which tracks a movie has and what they are like. The lists of enabled tracks all
 * come from Matching, whereas ChapterTracks walks through the whole movie, disabled tracks
 * included. Where a function takes both a movie and a track, a given track is judged without
 * asking whether it is enabled.
 */
#include "export/track_search.h"

#include <algorithm>

#include "host/handle_bytes.h"
#include "host/media.h"
#include "host/media_handler_calls.h"

namespace exporting {
namespace {

Tracks Matching(Movie movie, FourCC code, u32 flags) {
  Tracks tracks;
  // The host counts from 1, so the size of the list plus one is the next index. The first null
  // ends the search.
  while (const Track track = HostMovieTrackWithCharacteristic(
             movie, static_cast<i32>(tracks.size()) + 1, code, flags | kTrackEnabledOnly))
    tracks.push_back(track);
  return tracks;
}

bool HasSize(Track track) {
  Fixed width = 0, height = 0;
  HostTrackGetDimensions(track, &width, &height);
  return width != 0 && height != 0;
}

}  // namespace

FourCC MediaTypeOf(Track track) {
  FourCC type = 0;
  HostMediaGetHandlerType(HostTrackMedia(track), &type);
  return type;
}

bool HasSamples(Track track) { return HostMediaGetSampleCount(HostTrackMedia(track)) > 0; }

bool HasCharacteristic(Track track, FourCC characteristic) {
  Bool8 has = 0;
  CallMediaHandlerHasCharacteristic(HostMediaGetHandler(HostTrackMedia(track)), characteristic,
                                    &has);
  return has;
}

bool HasCharacteristic(Movie movie, Track track, FourCC characteristic) {
  if (track) return HasCharacteristic(track, characteristic);
  return HostMovieTrackWithCharacteristic(movie, 1, characteristic,
                                          kTrackByCharacteristic | kTrackEnabledOnly);
}

Tracks EnabledTracksWith(Movie movie, FourCC characteristic) {
  return Matching(movie, characteristic, kTrackByCharacteristic);
}

Tracks EnabledTracksOfType(Movie movie, FourCC mediaType) {
  return Matching(movie, mediaType, kTrackByMediaType);
}

Tracks SoundTracksOf(Movie movie, Track track) {
  return track ? Tracks{track} : EnabledTracksOfType(movie, 'soun');
}

Tracks SeenTracks(Movie movie) {
  Tracks tracks = EnabledTracksWith(movie, 'eyes');
  std::erase_if(tracks, [](Track track) { return !HasSize(track); });
  return tracks;
}

bool PlaysAtNormalSpeed(Track track) {
  // Time 0 is tested without a search, then the start of each further edit. A negative time means
  // that there are no more.
  for (i32 time = 0; time >= 0;
       HostTrackFindNextTime(track, kNextEdit, time, kNormalRate, &time, nullptr))
    if (HostTrackRateAt(track, time) != kNormalRate) return false;
  return true;
}

bool AreDescribedAs(Track track, const std::function<bool(ImageDescHandle)>& isSuch) {
  const Media media = HostTrackMedia(track);
  // One handle is filled anew for each description, so `isSuch` must not keep it. A track without
  // descriptions passes, as nothing contradicts.
  const OwnedHandle description = NewHandle({});
  for (i32 index = HostMediaGetSampleDescriptionCount(media); index > 0; --index) {
    HostMediaGetSampleDescription(media, index, description.Get());
    if (HostMovieError() == kOutOfMemory) throw std::bad_alloc();
    if (!isSuch(description.Get())) return false;
  }
  return true;
}

Tracks ChapterTracks(Movie movie, FourCC mediaType) {
  Tracks chapters;
  // Both loops count from 1 up to the first null. If three sound tracks name the same chapters,
  // these are listed once, at the place where they were first found.
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie, index); ++index)
    for (i32 nth = 1; const Track named = HostTrackGetReference(track, 'chap', nth); ++nth)
      if (MediaTypeOf(named) == mediaType && std::ranges::count(chapters, named) == 0)
        chapters.push_back(named);
  return chapters;
}

// A selected text track is seen if it has a size, but in a whole movie at least one track of
// another type is needed.
bool IsSeen(Movie movie, Track track) {
  if (track) return HasCharacteristic(track, 'eyes') && HasSize(track);
  return std::ranges::any_of(SeenTracks(movie),
                             [](Track seen) { return MediaTypeOf(seen) != 'text'; });
}

bool IsHeard(Movie movie, Track track) { return HasCharacteristic(movie, track, 'earx'); }

}  // namespace exporting
