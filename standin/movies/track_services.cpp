/*
 * Serves the calls on a track: creating its media, changing its edits, mapping times, and reading
 * or setting its picture, sound and references to other tracks. ServeTracks registers them in
 * groups, and most handlers get a record to work on instead of the client's pointer. Times of the
 * track and the movie reach the edits as spans, with ScalesOf giving the scales that a change
 * needs. What a client asks for beyond the end or without an entry mostly yields a neutral answer,
 * such as null, zero or the normal rate.
 */
#include "host/tracks.h"
#include "standin/data/data_reference.h"
#include "standin/movie_routines.h"
#include "standin/test_orders.h"

namespace {

Media CreateMedia(TrackRecord& track, FourCC type, i32 timeScale, Handle dataRef, FourCC refType) {
  // A track has at most one media, so a second one is refused.
  if (track.media || type == 0 || timeScale <= 0) return Refuse<Media>(kBadParameter);
  // Without a data reference the samples go to the movie's default place.
  SharedPlace place = track.movie.defaultPlace;
  if (dataRef) {
    DataReference reference;
    if (const Status status = ReadDataReference(dataRef, refType, reference))
      return Refuse<Media>(status);
    place = PlaceOf(reference, PlaceAccess::kWrite);
  }
  const Media media = AddMedia(track, type, timeScale, std::move(place));
  return media ? media : Refuse<Media>(kOutOfMemory);
}

Status Insert(TrackRecord& track, i32 time, i32 mediaTime, i64 duration, Fixed rate) {
  // Tested before the sum below: a 32-bit media time plus at most kLongest cannot overflow 64
  // bits.
  if (duration < 0 || duration > SampleList::kLongest) return kBadTime;
  return InsertMedia(track, time, {mediaTime, mediaTime + duration}, rate);
}

// Served without MovieRoutines, as the track is not the first argument, so it has to test the
// track itself. A media time too large for 32 bits is held at the limit instead of wrapping.
i32 MapTime(i32 time, Track track) {
  if (!Alive(track)) return Refuse<i32>(kNoTrack);
  Leave(kSuccess);
  return Saturate<i32>(MediaTimeAt(*track, time));
}

void FindNextTime(TrackRecord& track, u16 flags, i32 time, Fixed rate, i32* next, i32* duration) {
  // Only exactly kNextEdit looks for edits; other values, also ones that combine it with more
  // flags, look for samples and gaps.
  const auto search = flags == kNextEdit ? NextEdit : NextSampleOrGap;
  GiveNextTime(search(track, time, DirectionOf(rate)), next, duration);
}

// Null without an error means that the track has no clip; null with one means that the copy
// failed. The track's own region is never handed out.
RegionHandle CopyClip(TrackRecord& track) {
  if (!track.clip) return nullptr;
  const RegionHandle copy = NewRegion(*track.clip);
  return copy ? copy : Refuse<RegionHandle>(kOutOfMemory);
}

// The span points into the track's own list, so it must not be kept while references of that type
// are added.
std::span<const i32> ReferencesOf(const TrackRecord& track, FourCC type) {
  const auto found = track.references.find(type);
  return found == track.references.end() ? std::span<const i32>() : found->second;
}

Status AddReference(TrackRecord& track, FourCC type, Track other) {
  // References are kept as track ids, which are looked up within the movie, so the other track has
  // to belong to the same one. Adding it twice lists it twice.
  if (!Alive(other) || &other->movie != &track.movie) return kNoTrack;
  track.references[type].push_back(other->id);
  return kSuccess;
}

void ServeEdits(MovieRoutines& tracks) {
  tracks.Perform(HostTrackInsertMedia, Insert);
  tracks.Perform(HostTrackPrepareInsert, [](TrackRecord&, u32) { return kSuccess; });
  tracks.Perform(HostTrackInsertGap, [](TrackRecord& track, i32 start, i32 duration) {
    return track.edits.Insert(start, duration, kNoMediaTime, kNormalRate, ScalesOf(track));
  });
  // The start has 64 bits, so the end does not wrap in 32: 600 for 300 units is the span from 600
  // to 900.
  tracks.Perform(HostTrackDeleteSegment, [](TrackRecord& track, i64 start, i32 duration) {
    return track.edits.Delete({start, start + duration}, ScalesOf(track));
  });
  tracks.Perform(
      HostTrackScaleSegment, [](TrackRecord& track, i64 start, i32 duration, i32 newDuration) {
        return track.edits.Stretch({start, start + duration}, newDuration, ScalesOf(track));
      });
  tracks.Answer(HostTrackSegmentHasMedia, [](TrackRecord& track, i32, i64 start, i32 duration) {
    return track.edits.HoldsMedia({start, start + duration});
  });
  tracks.Answer(HostTrackPrepareDuration, [](TrackRecord&) {});
}

void ServeTimes(MovieRoutines& tracks, RoutineTable& host) {
  tracks.Answer(HostTrackGetDuration, [](TrackRecord& track) { return track.edits.End(); });
  // The offset is the length of the gap at the front: a gap from 0 to 600 gives 600, while a track
  // that begins with media, or has no edits, gives 0.
  tracks.Answer(HostTrackGetOffset, [](TrackRecord& track) {
    const TrackEdit* first = track.edits.EditAt(0);
    return first && first->IsGap() ? first->span.end : 0;
  });
  host.Serve(HostTrackMapTimeToMedia, MapTime);
  tracks.Answer(HostTrackRateAt, [](TrackRecord& track, i32 time) {
    const TrackEdit* edit = track.edits.EditAt(time);
    return edit ? edit->rate : kNormalRate;
  });
  tracks.Answer(HostTrackFindNextTime, FindNextTime);
}

void ServePicture(MovieRoutines& tracks, RoutineTable& host) {
  tracks.Answer(HostTrackUpdate, [](TrackRecord&) {});  // as HostMovieUpdate
  tracks.Answer(HostTrackGetDimensions, [](TrackRecord& track, Fixed* width, Fixed* height) {
    Give(width, track.width);
    Give(height, track.height);
  });
  tracks.Answer(HostTrackMatrix,
                [](TrackRecord& track, Matrix* matrix) { Give(matrix, track.matrix); });
  tracks.Answer(StandInSetTrackMatrix,
                [](TrackRecord& track, const Matrix* matrix) { track.matrix = *matrix; });
  tracks.Answer(HostTrackGetLayer, [](TrackRecord& track) { return track.layer; });
  tracks.Answer(StandInSetTrackLayer, [](TrackRecord& track, i16 layer) { track.layer = layer; });
  tracks.Answer(HostTrackGetClip, CopyClip);
  // The track keeps a copy of the region, so the client's handle stays its own. A handle without a
  // region takes the clip away.
  tracks.Answer(StandInSetTrackClip, [](TrackRecord& track, RegionHandle clip) {
    track.clip = RegionOf(clip) ? std::optional(*RegionOf(clip)) : std::nullopt;
  });
  // Nothing gives a track a matte, so there is none to release either.
  tracks.Answer(HostTrackGetMatte, [](TrackRecord&) { return nullptr; });
  host.Serve(HostMatteRelease, [](PixMapHandle) {});
}

void ServeState(MovieRoutines& tracks) {
  tracks.Answer(HostTrackIsEnabled, [](TrackRecord& track) { return track.enabled; });
  tracks.Answer(HostTrackSetEnabled, [](TrackRecord& track, Bool8 on) { track.enabled = on; });
  tracks.Answer(HostTrackGetVolume, [](TrackRecord& track) { return track.volume; });
  // Leaves the volume as it is, so that it still holds when the track is heard again.
  tracks.Perform(HostTrackSetSilent, [](TrackRecord& track, u32 silent, u32) {
    track.silenced = silent;
    return kSuccess;
  });
  tracks.Answer(HostTrackGetReference, [](TrackRecord& track, FourCC type, i32 index) {
    const std::span<const i32> ids = ReferencesOf(track, type);
    // The index counts from 1: with two references, 1 and 2 are found, while 0 and 3 give null.
    return index >= 1 && index <= std::ssize(ids) ? TrackById(track.movie, ids[index - 1])
                                                  : nullptr;
  });
  tracks.Answer(HostTrackReferenceCount,
                [](TrackRecord& track, FourCC type) { return ReferencesOf(track, type).size(); });
  tracks.Perform(StandInAddTrackReference, AddReference);
}

}  // namespace

void ServeTracks(RoutineTable& host) {
  MovieRoutines tracks(host);
  tracks.Answer(HostTrackCreateMedia, CreateMedia);
  tracks.Answer(HostTrackGetMovie, [](TrackRecord& track) { return &track.movie; });
  tracks.Answer(HostTrackMedia, [](TrackRecord& track) { return track.media.get(); });
  tracks.Answer(HostMediaGetTrack, [](MediaRecord& media) { return &media.track; });
  tracks.Answer(HostTrackGetId, [](TrackRecord& track) { return track.id; });
  ServeEdits(tracks);
  ServeTimes(tracks, host);
  ServePicture(tracks, host);
  ServeState(tracks);
}
