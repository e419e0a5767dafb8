#pragma once

#include "standin/movies/movie.h"

// What lies where in time. All times are the movie's, unless a name says otherwise.

TimeScales ScalesOf(const TrackRecord& track);
i64 DurationOf(const MovieRecord& movie);

// kNoMediaTime in a gap, outside the track, and where an edit reaches beyond its media.
i64 MediaTimeAt(const TrackRecord& track, i64 time);
// The sample that a track shows at a time, as a run of one.
std::optional<SampleRun> SampleShownAt(const TrackRecord& track, i64 time);

// The next span that begins behind a time, or the last one that begins before it.
enum class Direction { kForward, kBackward };
std::optional<TimeSpan> NextEdit(const TrackRecord& track, i64 time, Direction direction);
std::optional<TimeSpan> NextSampleOrGap(const TrackRecord& track, i64 time, Direction direction);
// One in which none of the tracks that are seen changes.
std::optional<TimeSpan> NextPicture(const MovieRecord& movie, i64 time, Direction direction);

// Places a span of the track's media. Its length in movie time is truncated, but not to nothing.
Status InsertMedia(TrackRecord& track, i64 time, TimeSpan ofMedia, Fixed rate);
Status DeleteSpan(MovieRecord& movie, TimeSpan span);
// Everything keeps its real time.
Status ChangeTimeScale(MovieRecord& movie, i32 scale);
// Held to the movie's duration.
void MoveTo(MovieRecord& movie, i64 time);
