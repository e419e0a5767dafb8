#include "export/sources/video_source.h"

#include <algorithm>
#include <new>

#include "runtime/property_table.h"
#include "settings/records.h"

namespace exporting {

bool VideoSource::RateFits(i64 scale) const {
  Questions ask(settings_);
  settings::TprlRecord temporal{};
  ask('tprl', temporal);
  if (ask.Failure() != kSuccess) throw std::bad_alloc();
  return temporal.frameRate <= 0 || (scale << 16) % temporal.frameRate == 0;
}

// A selection reaches up to the unit at which the next scene is first seen, but the picture of that
// has begun a moment before. The last one stays for this moment, or it would end before the sound.
void VideoSource::EndAfter(i64 lastUnit) {
  lastPictureEnd_ = end_;
  end_ = std::min(end_, NextFrameTime(BehindShortGap(lastUnit)));
}

Status VideoSource::Answer(FourCC code, void* value) {
  if (code != 'frco') return MovieSource::Answer(code, value);
  i64 frames = 0;
  for (i64 time = start_; time < end_; time = NextFrameTime(BehindShortGap(time))) ++frames;
  StorePropertyValue(value, frames);
  return kSuccess;
}

// Recorders hear before they see, and joined clips may leave a unit between them. In a gap of a
// twentieth of a second at most, the picture that follows has begun already.
i64 VideoSource::BehindShortGap(i64 time) const {
  i64 begin = 0, end = end_;
  for (const Track track : track_ ? Tracks{track_} : EnabledTracksOfType(movie_, 'vide')) {
    if (HostTrackMapTimeToMedia(static_cast<i32>(time), track) != -1) return time;
    // The track's own gap or, if it is over, its last sample.
    i32 last = 0, duration = 0;
    HostTrackFindNextTime(track, kNextSample, static_cast<i32>(time) + 1, -kNormalRate, &last,
                          &duration);
    const i64 next = i64{last} + duration;
    const bool isOver = next <= time;
    begin = std::max(begin, isOver ? next : last);
    if (!isOver) end = std::min(end, next);
  }
  return end < end_ && (end - begin) * 20 <= scale_ ? end : time;
}

Status VideoSource::Deliver(i64 time, ExportDataRequest& request) {
  time = BehindShortGap(time);
  request.data = nullptr;
  request.dataSize = 0;
  request.description = nullptr;
  request.descriptionSeed = -1;
  request.sampleFlags = 0;
  if (manner_ == kOlder || !HasFlag(request, ExportDataRequest::kNoDataWanted))
    if (const Status status = DeliverFrame(time, request)) return AsFailure(status);
  request.sampleCount = 1;
  const i64 next = NextFrameTime(time);
  request.sampleDuration =
      DurationUntil(next == end_ ? std::max(end_, lastPictureEnd_) : next, request);
  return kSuccess;
}

}  // namespace exporting
