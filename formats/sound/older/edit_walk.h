#pragma once

#include <functional>

#include "host/movies.h"

namespace soundfile::older {

// Where the sound of a media may be cut.
struct Grain {
  i32 packet = 1;             // in media time
  i32 firstPacket = 0;        // a time with which one begins
  bool wholeSamples = false;  // instead of packets: the decoder needs the samples of the media
  bool isDv = false;
};

// Follows the edits of a track through a range of the movie, span by span. A span is what is left
// of one edit, in the time of the media.
class EditWalk {
 public:
  using GrainFinder = std::function<Grain(i32 mediaTime)>;

  EditWalk(Track track, i32 start, i32 end);

  // False when no sound is left.
  bool FindSpan(const GrainFinder& grainAt);
  void Advance(i64 mediaDuration);

  // In a gap, or behind the end of the media.
  bool IsSilent() const { return position_ < 0 || position_ >= mediaEnd_; }
  i32 Position() const { return static_cast<i32>(position_); }
  i64 Remaining() const { return remaining_; }
  Fixed Rate() const { return rate_; }
  i32 MediaScale() const { return mediaScale_; }
  i32 MovieTime() const;

 private:
  static constexpr i64 kInGap = -1;

  void NextEdit(const GrainFinder& grainAt);
  void KeepToPackets(i64 mediaTime, const Grain& grain);
  void KeepToSamples(i64 mediaTime, bool isDv);
  // At the rate of the current edit, truncated.
  i64 MediaDuration(i64 movieDuration) const;
  i64 MovieDuration(i64 mediaDuration) const;

  const Track track_;
  const Media media_;
  const i32 movieScale_, mediaScale_, mediaEnd_, trackEnd_, end_;

  i32 spanStart_ = 0, spanEnd_;  // in movie time
  Fixed rate_ = kNormalRate;
  i64 position_ = kInGap, remaining_ = 0;
};

}  // namespace soundfile::older
