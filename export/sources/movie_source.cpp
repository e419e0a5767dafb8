/*
 * Serves a movie, or one of its tracks, to an exporter through two callbacks, one for properties
 * and one for data. Open fixes the range and the time scale, if need be on a private copy of the
 * movie. The callbacks then recover the source from refCon, put the right tracks on show for the
 * call, and pass it to Answer, the settings or the derived Deliver. A locked table numbers the
 * living sources, which lets WasReleased detect a callback whose source is gone.
 */
#include "export/sources/movie_source.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "export/apertures.h"
#include "export/sound/movie_sound.h"
#include "export/times.h"
#include "host/media.h"
#include "runtime/property_table.h"
#include "support/no_throw.h"
#include "support/numbers.h"

namespace exporting {

// Copies by way of memory: the movie is stored in a handle and a new one is read from it.
Status CopyMovie(Movie movie, OwnedMovie& copy) {
  constexpr i16 kActiveAndSilent = 0x805;  // it never asks the user where its data are
  const OwnedHandle stored(HostHandleNewChecked(0));
  if (!stored) return kOutOfMemory;
  if (const Status status = HostMovieIntoHandle(movie, stored.Get())) return status;
  Movie made = nullptr;
  const Status status = HostMovieFromHandle(&made, stored.Get(), kActiveAndSilent, nullptr);
  // Owned before the status is returned, so a movie that came along with an error is not leaked.
  copy.reset(made);
  return status;
}

// Tracks are matched by id, which the stored movie keeps. No track stays no track.
Track SameTrackIn(Movie copy, Track track) {
  return track ? HostMovieTrackById(copy, HostTrackGetId(track)) : nullptr;
}

// Notes only the tracks whose state has to change: hidden ones that are enabled, and the shown one
// if it is disabled.
TracksOnShow::TracksOnShow(const Tracks& hidden, Track shown) {
  for (const Track track : hidden)
    if (HostTrackIsEnabled(track)) switched_.push_back(track);
  if (shown && !HostTrackIsEnabled(shown)) switched_.push_back(shown);
  Switch();
}

// Flips each noted track, so a second call restores what the first one changed.
void TracksOnShow::Switch() const {
  for (const Track track : switched_) HostTrackSetEnabled(track, !HostTrackIsEnabled(track));
}

namespace {

// The sources that are alive, with their numbers.
std::mutex aliveGuard;
// An address can be used again after a source dies; the number tells the new source from the old.
std::map<const void*, u64> alive;

}  // namespace

MovieSource::MovieSource(FourCC kind) : kind_(kind) {
  static u64 made = 0;
  const std::lock_guard lock(aliveGuard);
  // Counted under the lock, and from 1, so that 0 is free to mean that no source is alive.
  alive[this] = ++made;
}

MovieSource::~MovieSource() {
  const std::lock_guard lock(aliveGuard);
  alive.erase(this);
}

u64 MovieSource::NumberOf(const DataSource& source) {
  // With another callback, refCon is not a MovieSource. Below it is only compared as an address,
  // never followed, so it may belong to a destroyed source.
  if (source.property != PropertyProc) return 0;
  const std::lock_guard lock(aliveGuard);
  const auto found = alive.find(source.refCon);
  return found != alive.end() ? found->second : 0;
}

bool WasReleased(const DataSource& source) {
  if (source.property != MovieSource::PropertyProc) return false;
  const u64 number = MovieSource::NumberOf(source);
  // If source 3 died and source 4 was made at its address, the table says 4 while the DataSource
  // still says 3: released.
  return number == 0 || number != source.number;
}

Status MovieSource::PropertyProc(void* refCon, i32, FourCC code, void* value) {
  MovieSource& source = *static_cast<MovieSource*>(refCon);
  if (!value) return kBadParameter;
  // Outside the full manner only the duration comes from the movie; other codes go straight to the
  // settings.
  const bool knowsMovie = source.manner_ == kFull || code == 'dura';
  // The host makes this call, and no exception may pass through it.
  return WithoutThrowing([&] {
    const TracksOnShow onShow = source.Show();
    return knowsMovie ? source.Answer(code, value) : source.settings_(code, value);
  });
}

Status MovieSource::FetchProc(void* refCon, ExportDataRequest* request) {
  MovieSource& source = *static_cast<MovieSource*>(refCon);
  if (!request) return kBadParameter;
  // Requests count from the start of the selection: 22050 at a time scale of 44100 adds 300 to
  // start_ when scale_ is 600.
  const i64 time =
      source.start_ + Rescaled(request->requestedTime, request->timeScale, source.scale_);
  // A continuing request may pass even at the end, since rounding can put its time there while the
  // source, which keeps its own place, still has data.
  if (time >= source.end_ && !source.GoesOn(*request)) return kEndOfData;

  if (const Status status = WithoutThrowing([&] {
        const TracksOnShow onShow = source.Show();
        return source.Deliver(time, *request);
      }))
    return status;
  request->actualTime = request->requestedTime;
  request->descriptionType = source.kind_;
  return kSuccess;
}

Status MovieSource::Open(const Selection& selection, SettingsQuery settings, Tracks hidden,
                         Manner manner) {
  manner_ = manner;
  track_ = selection.track;
  movie_ = track_ ? HostTrackGetMovie(track_) : selection.movie;
  settings_ = std::move(settings);
  hidden_ = std::move(hidden);

  // The tracks are switched before the copy is made, so that hidden ones are stored as disabled.
  const TracksOnShow onShow = Show();
  // Read before the copy, which may get another scale, while start_ and end_ stay in this one
  // until converted below.
  const i32 movieScale = HostTimeScale(movie_), endOfContent = EndOfContent();
  start_ = selection.start;
  // Cut to the content but never before the start: from 600 for 1200 units in content of 1500 ends
  // at 1500; in content of 500 the range is empty, at 600.
  end_ = std::max(std::min<i64>(start_ + selection.duration, endOfContent), start_);
  const bool isEmpty = end_ == start_, endsWithin = !isEmpty && end_ < endOfContent;
  // Taken in movie units before end_ is converted. It matters only when the selection stops short
  // of the content's end.
  const i64 lastUnit = end_ - 1;
  if (NeedsOwnCopy())
    if (const Status status = TurnToOwnCopy()) return status;

  if (const Status status = ChooseScale()) return status;
  start_ = Rescaled(start_, movieScale, scale_);
  // Rounded up, so that a unit partly covered at the end is not lost.
  end_ = isEmpty ? start_ : RescaledUp(end_, movieScale, scale_);
  if (endsWithin && movieScale >= kFineScale) EndAfter(Rescaled(lastUnit, movieScale, scale_));
  // Durations are handed to the host in 32 bits, so the range has to fit.
  return std::in_range<i32>(end_ - start_) ? kSuccess : kBadTime;
}

i32 MovieSource::ScaleOfCopy() const {
  return track_ ? HostMediaGetTimeScale(HostTrackMedia(track_)) : FinestScale();
}

i32 MovieSource::EndOfContent() const {
  return track_ ? HostTrackGetDuration(track_) : HostMovieGetDuration(movie_);
}

Status MovieSource::TurnToOwnCopy() {
  const i32 movieScale = HostTimeScale(movie_);
  i32 scale = ScaleOfCopy();
  // A finer scale must not overflow the duration: 24000 seconds at 90000 would be 2160000000
  // units, above 2147483647. The copy then keeps the movie's scale.
  if (!std::in_range<i32>(RescaledUp(HostMovieGetDuration(movie_), movieScale, scale)))
    scale = movieScale;
  if (const Status status = CopyMovie(movie_, copy_)) return status;

  MemoryWatch watch;
  // A property that cannot be read or set does not stop the copying; what watch has recorded is
  // returned at the end.
  const auto carryOver = [&](FourCC propertyClass, FourCC id, auto value) {
    if (watch(HostMovieObjectGetProperty(movie_, propertyClass, id, sizeof value, &value, nullptr)))
      watch(HostMovieObjectSetProperty(copy_.get(), propertyClass, id, sizeof value, &value));
  };
  carryOver('visu', 'apmd', FourCC{});
  carryOver('audi', 'aucp', Bool8{});

  // It is made to be exported, and drawn as the movie would be.
  HostMovieSetFlags(copy_.get(), kHighQualityPlayback, kHighQualityPlayback);
  // Tracks are numbered from 1, and a null track ends the loop. The full mask replaces all flags
  // of the copied media.
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie_, index); ++index)
    if (u32 flags = 0; watch(HostMediaGetFlags(HostTrackMedia(track), &flags)))
      HostMediaSetFlags(HostTrackMedia(SameTrackIn(copy_.get(), track)), flags, UINT32_MAX);

  // From here on the source works on the copy, so its track must be the copy's too; the old one
  // belongs to the other movie.
  movie_ = copy_.get();
  track_ = SameTrackIn(movie_, track_);
  hidden_.clear();  // they are disabled in the copy
  if (scale != movieScale) {
    HostMovieSetTimeScale(movie_, scale);
    if (const Status status = HostMovieError()) return status;
  }
  return watch.Failure();
}

// The finest media scale among enabled tracks, but not below kFineScale or the movie's own, so
// that no such track loses precision in time.
i32 MovieSource::FinestScale() const {
  i32 finest = std::max(HostTimeScale(movie_), kFineScale);
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie_, index); ++index)
    if (HostTrackIsEnabled(track))
      finest = std::max(finest, HostMediaGetTimeScale(HostTrackMedia(track)));
  return finest;
}

Status MovieSource::ChooseScale() {
  // Sound is counted in its media's units or, for a mix, in the sample rate; the rest uses the
  // movie's scale, as does a mix in the older manner.
  if (kind_ != 'soun' || (manner_ == kOlder && !track_)) {
    scale_ = HostTimeScale(movie_);
  } else if (track_) {
    scale_ = HostMediaGetTimeScale(HostTrackMedia(track_));
  } else {
    StreamFormatRecord format{};
    if (const Status status = GetSummaryFormat(movie_, format)) return status;
    // A rate that does not fit 32 bits becomes 0 instead of an undefined cast, and is then refused
    // as kNoTrack.
    scale_ = format.sampleRate < 0x1p31 ? static_cast<i32>(format.sampleRate) : 0;
  }
  return scale_ > 0 ? kSuccess : kNoTrack;
}

Status MovieSource::Answer(FourCC code, void* value) {
  switch (code) {
    case 'dura':
      // Counted in scale_, as a plain length without the place of the selection in the movie.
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
      // Sizes are 16.16 fixed point: 640 pixels become 41943040. From 32768 pixels on the value is
      // held at the largest one.
      StorePropertyValue(value, Saturate<Fixed>(pixels << 16));
      return kSuccess;
    }
    default:
      return settings_(code, value);
  }
}

// Turns a time of the source into a duration from the requested time, in the request's units. With
// start_ 0 and scale_ 600, time 20 is 1000 at a time scale of 30000. It is at least 1, so that a
// sample never has zero or negative length.
u32 MovieSource::DurationUntil(i64 time, const ExportDataRequest& request) const {
  const i64 until = RescaledUp(time - start_, scale_, request.timeScale);
  return static_cast<u32>(std::max(Saturate<i32>(until - request.requestedTime), 1));
}

i64 MovieSource::NextSampleTime(i64 time) const {
  i32 next = -1;
  HostTrackFindNextTime(track_, kNextSample, static_cast<i32>(time), 1, &next, nullptr);
  // A search that finds nothing leaves a negative time; the later of the track's end and the
  // range's end then takes its place.
  return next >= 0 ? next : std::max<i64>(HostTrackGetDuration(track_), end_);
}

}  // namespace exporting
