/*
 * Serves the calls on a movie as a whole: making and disposing of it, its times, its playing state
 * and its list of tracks. ServeMovies wraps the table in MovieRoutines, whose handlers get a
 * MovieRecord, and hands it to one function for each group. Calls that need no live movie, or look
 * at the handle themselves, are served on the table directly.
 */
#include <algorithm>

#include "host/movies.h"
#include "standin/movie_routines.h"
#include "standin/movies/media_handlers.h"

namespace {

// The caller owns the new movie until HostMovieDispose deletes it.
Movie Create(u32 flags) {
  OwnedObject<MovieRecord> movie = NewMovieRecord();
  if (!movie) return Refuse<Movie>(kOutOfMemory);
  movie->active = flags & kMovieActive;
  Leave(kSuccess);
  return movie.release();
}

// Takes the raw movie, so that both outputs are cleared for a dead one too. A movie without a
// default reference answers kNoMovie as well.
Status GetDefaultReference(Movie movie, Handle* dataRef, FourCC* type) {
  const bool hasOne = Alive(movie) && movie->defaultReference;
  Give(dataRef, hasOne ? movie->defaultReference.get() : nullptr);
  Give(type, hasOne ? movie->defaultReferenceType : 0);
  return Leave(hasOne ? kSuccess : kNoMovie);
}

Status SetTime(MovieRecord& movie, const TimeRecord* time) {
  if (!time) return kBadParameter;
  // 300 at scale 600 becomes 300 * 1000 / 600 = 500 in a movie of scale 1000. A scale of 0 cannot
  // be divided by and means the start.
  MoveTo(movie, time->scale == 0 ? 0 : MultiplyDivide(time->value, movie.timeScale, time->scale));
  return kSuccess;
}

Track NewTrack(MovieRecord& movie, Fixed width, Fixed height, i16 volume) {
  // Stops where the id after this one would not fit an i32.
  if (movie.nextTrackId == INT32_MAX) return Refuse<Track>(kBadParameter);
  const Track track = AddTrack(movie, movie.nextTrackId);
  if (!track) return Refuse<Track>(kOutOfMemory);
  track->width = width;
  track->height = height;
  track->volume = volume;
  return track;
}

// The index counts matches from 1, not places in the list: with a sound between two pictures, the
// second picture has index 2. An index below 1 finds nothing. Tracks without media are passed
// over, as both ways of matching read the media.
Track FindTrack(MovieRecord& movie, i32 index, FourCC code, u32 flags) {
  i32 seen = 0;
  for (const auto& track : movie.tracks) {
    if (!track->media || (flags & kTrackEnabledOnly && !track->enabled)) continue;
    const bool matches = flags & kTrackByCharacteristic ? HasCharacteristic(*track->media, code)
                                                        : track->media->type == code;
    if (matches && ++seen == index) return track.get();
  }
  return nullptr;
}

void ServeTimes(MovieRoutines& movies, RoutineTable& host) {
  movies.Answer(HostTimeScale, [](MovieRecord& movie) { return movie.timeScale; });
  movies.Perform(HostMovieSetTimeScale, ChangeTimeScale);
  movies.Answer(HostMovieGetDuration, DurationOf);
  movies.Answer(HostMovieGetCurrentTime, [](MovieRecord& movie, TimeRecord* record) {
    Give(record, TimeRecord{movie.time, movie.timeScale, nullptr});
    return movie.time;
  });
  movies.Answer(HostMovieSetTimeValue, MoveTo);
  host.ServeSame(HostMovieGoToTime, HostMovieSetTimeValue);
  movies.Perform(HostMovieSetTime, SetTime);
  movies.Answer(HostMovieGetRate, [](MovieRecord& movie) { return movie.rate; });
  movies.Answer(HostMovieSetRate, [](MovieRecord& movie, Fixed rate) {
    movie.rate = rate;
    // Comes after the rate is stored, since it is handed nothing but the movie.
    TellPlaying(movie);
  });
  // Of the arguments, the time and the direction of the rate decide; flags and media types are not
  // looked at.
  movies.Answer(HostMovieFindNextTime, [](MovieRecord& movie, u16, i16, const FourCC*, i32 time,
                                          Fixed rate, i32* next, i32* duration) {
    GiveNextTime(NextPicture(movie, time, DirectionOf(rate)), next, duration);
  });
  movies.Perform(HostMovieDeleteSegment, [](MovieRecord& movie, i64 start, i32 duration) {
    return DeleteSpan(movie, {start, start + duration});
  });
}

void ServePlaying(MovieRoutines& movies, RoutineTable& host) {
  // Nothing is drawn here, and the movie is not looked at.
  host.Serve(HostMovieIdleAll, [](Movie, i32) { return kSuccess; });
  movies.Answer(HostMovieIsActive, [](MovieRecord& movie) { return movie.active; });
  movies.Answer(HostMovieSetFlags, [](MovieRecord& movie, u32 flags, u32 mask) {
    // The mask names the bits to change: old 1001, flags 0110 and mask 0011 give 1010 in binary.
    movie.playbackFlags = (movie.playbackFlags & ~mask) | (flags & mask);
  });
  movies.Answer(HostMovieGetVolume, [](MovieRecord& movie) { return movie.volume; });
  movies.Answer(HostMovieSetVolume, [](MovieRecord& movie, i16 volume) { movie.volume = volume; });

  movies.Answer(HostMovieGetBox, [](MovieRecord& movie, Rect* box) { Give(box, BoxOf(movie)); });
  host.ServeSame(HostMovieGetBounds, HostMovieGetBox);
  movies.Answer(HostMovieMatrix,
                [](MovieRecord& movie, Matrix* matrix) { Give(matrix, movie.matrix); });
  // Nothing gives a movie as a whole a clip region.
  movies.Answer(HostMovieGetClip, [](MovieRecord&) { return nullptr; });
  movies.Answer(HostMovieGetDrawTarget, [](MovieRecord& movie, Port* port, Device* device) {
    Give(port, movie.drawPort);
    Give(device, movie.drawDevice);
  });
  movies.Answer(HostMovieSetDrawTarget, [](MovieRecord& movie, Port port, Device device) {
    movie.drawPort = port;
    movie.drawDevice = device;
  });
  // A movie is drawn whole each time, so nothing needs to be marked.
  movies.Perform(HostMovieUpdate, [](MovieRecord&) { return kSuccess; });
}

void ServeTrackList(MovieRoutines& movies) {
  movies.Answer(HostMovieAddTrack, NewTrack);
  movies.Answer(HostMovieRemoveTrack, RemoveTrack);
  movies.Answer(HostMovieGetTrackCount, [](MovieRecord& movie) { return movie.tracks.size(); });
  movies.Answer(HostMovieGetTrackAt, [](MovieRecord& movie, i32 index) {
    // Places count from 1, so 0 and anything past the end answer null.
    return index >= 1 && index <= std::ssize(movie.tracks) ? movie.tracks[index - 1].get()
                                                           : nullptr;
  });
  movies.Answer(HostMovieTrackById, TrackById);
  movies.Answer(HostMovieTrackWithCharacteristic, FindTrack);
}

}  // namespace

void ServeMovies(RoutineTable& host) {
  MovieRoutines movies(host);
  host.Serve(HostMovieError, [] { return movieError; });
  host.Serve(HostMovieCreate, Create);
  movies.Answer(HostMovieDispose, [](MovieRecord& movie) { DeleteObject(&movie); });
  movies.Perform(HostMovieSetDefaultDataRef, [](MovieRecord& movie, Handle dataRef, FourCC type) {
    return SetDefaultReference(movie, dataRef, type, PlaceAccess::kWrite);
  });
  host.Serve(HostMovieGetDefaultDataRef, GetDefaultReference);
  ServeTimes(movies, host);
  ServePlaying(movies, host);
  ServeTrackList(movies);
}
