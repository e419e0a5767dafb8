/*
 * Finds the edit, sample or picture around a movie time and changes edits across tracks. Each
 * search picks one time inside the wanted span, then a callback returns the whole span around that
 * time, so the public searches differ only in the callback. A movie time passes through the
 * track's edit to a media time and from there to the sample list, and the ends of the sample
 * return the same way. The functions that shorten or rescale a whole movie finish by putting its
 * current time back in range.
 */
#include "standin/movies/movie_times.h"

#include <algorithm>

#include "support/numbers.h"

namespace {

// `spanAt` cuts the times from 0 to `end` into spans.
template <class SpanAt>
std::optional<TimeSpan> Next(i64 time, i64 end, Direction direction, SpanAt spanAt) {
  // Forward, the end of the span around `time` is where the next one begins: with spans 0-10 and
  // 10-31, time 0 leads to 10 and so to the second. A negative time leads to 0, so that the first
  // span is found too. Backward, the tick before `time` lies in the last span that begins before
  // it.
  i64 inside;
  if (direction == Direction::kBackward)
    inside = std::min(time, end) - 1;
  else
    inside = time < 0 ? 0 : time < end ? spanAt(time).end : end;
  // Also ends the search for an empty track, where `end` is 0, and keeps spanAt from being asked
  // for a time outside its range.
  if (inside < 0 || inside >= end) return std::nullopt;
  return spanAt(inside);
}

// For a time inside the track.
TimeSpan SampleOrGapAt(const TrackRecord& track, i64 time) {
  // The edit is used without a check, so callers must pass a time from 0 to below the end of the
  // track's edits.
  const TrackEdit& edit = *track.edits.EditAt(time);
  if (edit.IsGap()) return edit.span;
  const TimeScales scales = ScalesOf(track);
  const SampleList& samples = track.media->samples;
  const auto sample = samples.SampleAt(edit.MediaTimeAt(time, scales));
  // The edit reaches beyond its media: the rest of it, from where the samples end, is one span.
  if (!sample) return {edit.MovieTimeOf(samples.Duration(), scales), edit.span.end};
  return {edit.MovieTimeOf(sample->time, scales), edit.MovieTimeOf(sample->EndTime(), scales)};
}

// Intersects the spans of the seen tracks. With samples of 60 in one track and 40 in another, time
// 40 lies in 0-60 and 40-80, which gives 40-60. A track that has ended counts as one unchanging
// span up to the movie's end.
TimeSpan PictureAt(const MovieRecord& movie, i64 time) {
  const i64 end = DurationOf(movie);
  TimeSpan picture{0, end};
  for (const auto& track : movie.tracks) {
    if (!IsSeen(*track)) continue;
    const i64 trackEnd = track->edits.End();
    const TimeSpan span = time < trackEnd ? SampleOrGapAt(*track, time) : TimeSpan{trackEnd, end};
    picture = {std::max(picture.begin, span.begin), std::min(picture.end, span.end)};
  }
  return picture;
}

}  // namespace

TimeScales ScalesOf(const TrackRecord& track) {
  // Without media both scales are the movie's, so conversions change nothing.
  return {track.movie.timeScale, track.media ? track.media->timeScale : track.movie.timeScale};
}

i64 DurationOf(const MovieRecord& movie) {
  i64 longest = 0;
  for (const auto& track : movie.tracks) longest = std::max(longest, track->edits.End());
  return longest;
}

i64 MediaTimeAt(const TrackRecord& track, i64 time) {
  const TrackEdit* edit = track.edits.EditAt(time);
  if (!edit || edit->IsGap()) return kNoMediaTime;
  const i64 mediaTime = edit->MediaTimeAt(time, ScalesOf(track));
  return mediaTime < track.media->samples.Duration() ? mediaTime : kNoMediaTime;
}

std::optional<SampleRun> SampleShownAt(const TrackRecord& track, i64 time) {
  if (!track.media) return std::nullopt;
  // kNoMediaTime has to lie outside the samples' times, so that SampleAt turns it into nullopt.
  return track.media->samples.SampleAt(MediaTimeAt(track, time));
}

std::optional<TimeSpan> NextEdit(const TrackRecord& track, i64 time, Direction direction) {
  return Next(time, track.edits.End(), direction,
              [&track](i64 inside) { return track.edits.EditAt(inside)->span; });
}

std::optional<TimeSpan> NextSampleOrGap(const TrackRecord& track, i64 time, Direction direction) {
  return Next(time, track.edits.End(), direction,
              [&track](i64 inside) { return SampleOrGapAt(track, inside); });
}

std::optional<TimeSpan> NextPicture(const MovieRecord& movie, i64 time, Direction direction) {
  // Without this, a movie of sound alone would be reported as one picture as long as the movie.
  if (std::ranges::none_of(movie.tracks, [](const auto& track) { return IsSeen(*track); }))
    return std::nullopt;
  return Next(time, DurationOf(movie), direction,
              [&movie](i64 inside) { return PictureAt(movie, inside); });
}

Status InsertMedia(TrackRecord& track, i64 time, TimeSpan ofMedia, Fixed rate) {
  if (!track.media) return kBadMedia;
  if (rate <= 0) return kBadParameter;
  if (ofMedia.begin < 0 || ofMedia.Length() < 0 || ofMedia.end > track.media->samples.Duration())
    return kBadTime;
  const TimeScales scales = ScalesOf(track);
  // The fixed-point one cancels the scaling of `rate`. 1001 units at 30000 a second make 20.02
  // ticks of 600, so 20; at double rate 10.
  const i64 length =
      MultiplyDivide(ofMedia.Length(), i64{scales.movie} * kFixedOne, i64{scales.media} * rate);
  return track.edits.Insert(time, std::max<i64>(length, ofMedia.Length() > 0), ofMedia.begin, rate,
                            scales);
}

Status DeleteSpan(MovieRecord& movie, TimeSpan span) {
  for (const auto& track : movie.tracks)
    if (const Status status = track->edits.Delete(span, ScalesOf(*track))) return status;
  // The movie may now be shorter than its current time.
  MoveTo(movie, movie.time);
  return kSuccess;
}

Status ChangeTimeScale(MovieRecord& movie, i32 scale) {
  if (scale <= 0) return kBadParameter;
  // Checked before anything changes, so a refused scale leaves the movie as it was.
  if (DurationOf(movie) * scale / movie.timeScale > EditList::kLongest) return kBadTime;
  for (const auto& track : movie.tracks) track->edits.Rescale(movie.timeScale, scale);
  // The edits are rescaled first, because MoveTo limits the time by the duration in new units. The
  // movie's own scale changes last, since both conversions still read the old one.
  MoveTo(movie, i64{movie.time} * scale / movie.timeScale);
  movie.timeScale = scale;
  return kSuccess;
}

void MoveTo(MovieRecord& movie, i64 time) {
  movie.time = static_cast<i32>(std::clamp<i64>(time, 0, DurationOf(movie)));
}
