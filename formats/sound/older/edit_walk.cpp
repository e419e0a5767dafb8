#include "formats/sound/older/edit_walk.h"

#include <algorithm>

#include "host/media.h"
#include "host/tracks.h"
#include "support/numbers.h"

namespace soundfile::older {

EditWalk::EditWalk(Track track, i32 start, i32 end)
    : track_(track),
      media_(HostTrackMedia(track)),
      movieScale_(HostTimeScale(HostTrackGetMovie(track))),
      mediaScale_(HostMediaGetTimeScale(media_)),
      mediaEnd_(HostMediaGetDuration(media_)),
      trackEnd_(HostTrackGetDuration(track)),
      end_(std::min(end, trackEnd_)),
      spanEnd_(start) {}

bool EditWalk::FindSpan(const GrainFinder& grainAt) {
  while (remaining_ <= 0 && spanEnd_ < end_) NextEdit(grainAt);
  return remaining_ > 0;
}

void EditWalk::Advance(i64 mediaDuration) {
  remaining_ -= mediaDuration;
  if (position_ != kInGap) position_ += mediaDuration;
}

i32 EditWalk::MovieTime() const {
  return static_cast<i32>(std::max<i64>(spanEnd_ - MovieDuration(remaining_), spanStart_));
}

void EditWalk::NextEdit(const GrainFinder& grainAt) {
  i32 next = -1;
  HostTrackFindNextTime(track_, kNextEdit, spanEnd_, kNormalRate, &next, nullptr);
  spanStart_ = spanEnd_;
  spanEnd_ = next > spanStart_ ? std::min(next, end_) : end_;
  const bool isLast = spanEnd_ == end_;

  const i32 mediaTime = HostTrackMapTimeToMedia(spanStart_, track_);
  const Fixed rate = HostTrackRateAt(track_, spanStart_);
  const bool isHeard = mediaTime >= 0 && mediaTime < mediaEnd_ && rate > 0;
  rate_ = isHeard ? rate : kNormalRate;
  // Both ends are converted, and not the length, so that the rounding of many edits does not add
  // up.
  remaining_ = MediaDuration(spanEnd_) - MediaDuration(spanStart_);
  if (!isHeard) {
    position_ = kInGap;
    if (isLast) remaining_ = 0;
    return;
  }

  // Movie time is coarse: a track that ends less than one unit before its media means all of it.
  const i64 rest = mediaEnd_ - mediaTime;
  if (spanEnd_ == trackEnd_ && MovieDuration(rest) <= spanEnd_ - spanStart_) remaining_ = rest;
  const Grain grain = grainAt(mediaTime);
  grain.wholeSamples ? KeepToSamples(mediaTime, grain.isDv) : KeepToPackets(mediaTime, grain);
  if (isLast) remaining_ = std::min(remaining_, mediaEnd_ - position_);
}

// A span that begins inside the packet with which the last one ended does not repeat that.
void EditWalk::KeepToPackets(i64 mediaTime, const Grain& grain) {
  const i32 packet = grain.packet;
  remaining_ = (remaining_ + packet - 1) / packet * packet;
  const i64 boundary = mediaTime - (mediaTime - grain.firstPacket) % packet;
  if (boundary == mediaTime || position_ != boundary + packet) position_ = boundary;
}

void EditWalk::KeepToSamples(i64 mediaTime, bool isDv) {
  // DV frames differ in length, so that an edit may reach a little into one that it does not mean.
  constexpr i64 kDvOverhang = 199;
  i32 start = static_cast<i32>(mediaTime), duration = 0;
  HostMediaTimeToSample(media_, start, nullptr, &start, nullptr);
  position_ = start;
  i64 end = position_ + remaining_;
  if (end < mediaEnd_ &&
      HostMediaTimeToSample(media_, static_cast<i32>(end), nullptr, &start, &duration) == kSuccess)
    end = end - start <= (isDv ? kDvOverhang : 0) ? start : i64{start} + duration;
  remaining_ = end - position_;
}

i64 EditWalk::MediaDuration(i64 movieDuration) const {
  return MultiplyDivide(movieDuration, i64{mediaScale_} * rate_, i64{movieScale_} * kNormalRate);
}

i64 EditWalk::MovieDuration(i64 mediaDuration) const {
  return MultiplyDivide(mediaDuration, i64{movieScale_} * kNormalRate, i64{mediaScale_} * rate_);
}

}  // namespace soundfile::older
