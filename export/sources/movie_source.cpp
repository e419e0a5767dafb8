#include "export/sources/movie_source.h"

#include <algorithm>

#include "export/apertures.h"
#include "export/sound/movie_sound.h"
#include "export/times.h"
#include "host/media.h"
#include "runtime/property_table.h"
#include "support/no_throw.h"
#include "support/numbers.h"

namespace exporting {

Status CopyMovie(Movie movie, OwnedMovie& copy) {
  constexpr i16 kActiveAndSilent = 0x805;  // it never asks the user where its data are
  const OwnedHandle stored(HostHandleNewChecked(0));
  if (!stored) return kOutOfMemory;
  if (const Status status = HostMovieIntoHandle(movie, stored.Get())) return status;
  Movie made = nullptr;
  const Status status = HostMovieFromHandle(&made, stored.Get(), kActiveAndSilent, nullptr);
  copy.reset(made);
  return status;
}

Track SameTrackIn(Movie copy, Track track) {
  return track ? HostMovieTrackById(copy, HostTrackGetId(track)) : nullptr;
}

TracksHidden::TracksHidden(const Tracks& tracks) : tracks_(tracks) {
  for (const Track track : tracks_) HostTrackSetEnabled(track, false);
}

TracksHidden::~TracksHidden() {
  for (const Track track : tracks_) HostTrackSetEnabled(track, true);
}

Status MovieSource::PropertyProc(void* refCon, i32, FourCC code, void* value) {
  MovieSource& source = *static_cast<MovieSource*>(refCon);
  if (!value) return kBadParameter;
  const TracksHidden hidden(source.hidden_);
  const bool knowsMovie = source.manner_ == kFull || code == 'dura';
  return WithoutThrowing(
      [&] { return knowsMovie ? source.Answer(code, value) : source.settings_(code, value); });
}

Status MovieSource::FetchProc(void* refCon, ExportDataRequest* request) {
  MovieSource& source = *static_cast<MovieSource*>(refCon);
  if (!request) return kBadParameter;
  const i64 time =
      source.start_ + Rescaled(request->requestedTime, request->timeScale, source.scale_);
  if (time >= source.end_) return kEndOfData;

  const TracksHidden hidden(source.hidden_);
  if (const Status status = WithoutThrowing([&] { return source.Deliver(time, *request); }))
    return status;
  request->actualTime = request->requestedTime;
  request->descriptionType = source.kind_;
  return kSuccess;
}

MovieSource::~MovieSource() {
  if (!before_) return;
  HostMovieSetTimeValue(movie_, before_->time);
  HostMovieSetRate(movie_, before_->rate);
}

Status MovieSource::Open(const Selection& selection, SettingsQuery settings, Tracks hidden,
                         Manner manner) {
  manner_ = manner;
  track_ = selection.track;
  movie_ = track_ ? HostTrackGetMovie(track_) : selection.movie;
  settings_ = std::move(settings);
  hidden_ = std::move(hidden);

  const i32 movieScale = HostTimeScale(movie_);
  const i64 end =
      std::min<i64>(i64{selection.start} + selection.duration,
                    track_ ? HostTrackGetDuration(track_) : HostMovieGetDuration(movie_));
  if (NeedsOwnCopy())
    if (const Status status = TurnToOwnCopy()) return status;

  if (const Status status = ChooseScale()) return status;
  start_ = Rescaled(selection.start, movieScale, scale_);
  end_ = end > selection.start ? RescaledUp(end, movieScale, scale_) : start_;
  if (!std::in_range<i32>(end_ - start_)) return kBadTime;

  if (!copy_) {
    before_ = {HostMovieGetCurrentTime(movie_, nullptr), HostMovieGetRate(movie_)};
    HostMovieUpdate(movie_);
  }
  return kSuccess;
}

// The copy counts in the scale of the track's media, so that no sample falls between two times.
Status MovieSource::TurnToOwnCopy() {
  const i32 mediaScale = FinestScale();
  if (!std::in_range<i32>(
          Rescaled(HostMovieGetDuration(movie_), HostTimeScale(movie_), mediaScale)))
    return kBadTime;
  if (const Status status = CopyMovie(movie_, copy_)) return status;

  MemoryWatch watch;
  const auto carryOver = [&](FourCC propertyClass, FourCC id, auto value) {
    if (watch(HostTrackGetProperty(movie_, propertyClass, id, sizeof value, &value, nullptr)))
      watch(HostTrackSetProperty(copy_.get(), propertyClass, id, sizeof value, &value));
  };
  carryOver('visu', 'apmd', FourCC{});
  carryOver('audi', 'aucp', Bool8{});

  movie_ = copy_.get();
  track_ = SameTrackIn(movie_, track_);
  for (Track& track : hidden_) track = SameTrackIn(movie_, track);
  HostMovieSetTimeScale(movie_, mediaScale);
  if (const Status status = HostMovieError()) return status;
  return watch.Failure();
}

i32 MovieSource::FinestScale() const {
  if (track_) return HostMediaGetTimeScale(HostTrackMedia(track_));
  i32 finest = std::max(HostTimeScale(movie_), 600);
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie_, index); ++index)
    if (HostTrackIsEnabled(track))
      finest = std::max(finest, HostMediaGetTimeScale(HostTrackMedia(track)));
  return finest;
}

Status MovieSource::ChooseScale() {
  if (kind_ != 'soun' || (manner_ == kOlder && !track_)) {
    scale_ = HostTimeScale(movie_);
  } else if (track_) {
    scale_ = HostMediaGetTimeScale(HostTrackMedia(track_));
  } else {
    StreamFormatRecord format{};
    if (const Status status = GetSummaryFormat(movie_, format)) return status;
    scale_ = format.sampleRate < 0x1p31 ? static_cast<i32>(format.sampleRate) : 0;
  }
  return scale_ > 0 ? kSuccess : kNoTrack;
}

Status MovieSource::Answer(FourCC code, void* value) {
  switch (code) {
    case 'dura':
      StorePropertyValue(value, TimeRecord{end_ - start_, scale_, nullptr});
      return kSuccess;
    case 'moov':
      StorePropertyValue(value, movie_);
      return kSuccess;
    case 'srap':
      StorePropertyValue(value, ApertureModeOf(movie_));
      return kSuccess;
    case 'swid':
    case 'shgt': {
      Rect box{};
      HostMovieGetBox(movie_, &box);
      const i64 pixels = code == 'swid' ? box.right - box.left : box.bottom - box.top;
      StorePropertyValue(value, Saturate<Fixed>(pixels << 16));
      return kSuccess;
    }
    default:
      return settings_(code, value);
  }
}

u32 MovieSource::DurationUntil(i64 time, const ExportDataRequest& request) const {
  const i64 until = RescaledUp(time - start_, scale_, request.timeScale);
  return static_cast<u32>(std::max(Saturate<i32>(until - request.requestedTime), 1));
}

i64 MovieSource::NextSampleTime(i64 time) const {
  i32 next = -1;
  HostTrackFindNextTime(track_, kNextSample, static_cast<i32>(time), 1, &next, nullptr);
  if (next < 0) next = HostTrackGetDuration(track_);
  return next > time ? next : end_;
}

}  // namespace exporting
