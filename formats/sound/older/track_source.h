#pragma once

#include <map>

#include "formats/sound/older/decoder_briefing.h"
#include "formats/sound/older/edit_walk.h"
#include "formats/sound/older/track_volume.h"

namespace soundfile::older {

// A track as a source of the mixer. The routine in its record offers, call by call, the samples of
// its edits and silence for its gaps.
class TrackSource {
 public:
  static constexpr i64 kMostFrames = 16384;  // in one offer

  // Start and end are times of the movie.
  TrackSource(Track track, i32 start, i32 end) : track_(track), walk_(track, start, end) {}
  TrackSource(const TrackSource&) = delete;

  // Makes the record ready for the mixer. Throws std::bad_alloc.
  Status Open();
  SoundParameterRecord& Record() { return record_; }
  // Tells the mixer, which has started the source under that id, how to decode it.
  Status BriefMixer(Instance mixer, u32 sourceId);

  // Why the routine has said that there is no more; 0 as long as all is well.
  Status Failure() const { return record_.status; }

 private:
  static Bool8 MoreData(SoundParameterRecord** record);

  Grain GrainAt(i32 mediaTime);
  i32 BeginOfClip(i32 mediaTime) const;
  Status FollowDescription(i32 index);
  Status UseDescription(i32 index);
  Status Describe(const SoundFormatDesc& fields, u32 packetFrames);
  void OfferSilence();
  Status OfferSamples();
  Status ReadSamples(i32& count, i64& duration);
  i64 Portion() const;
  u32 FramesIn(i64 mediaDuration) const;

  const Track track_;
  EditWalk walk_;
  Grain grain_;
  std::map<i32, DecoderBriefing> briefings_;  // by the indices of their descriptions
  Instance mixer_ = 0;
  u32 sourceId_ = 0;
  Volumes volumes_;
  bool volumeChanges_ = false;

  SoundParameterRecord record_{};
  i32 descriptionIndex_ = 1;
  i32 frameScale_ = 0;  // frames in a second of media time
  u32 frameBytes_ = 0;  // 0 unless a frame is a packet, and the media counts in frames
  bool packetsVary_ = false;
  OwnedHandle data_;
  std::vector<u32> packetSizes_;
};

}  // namespace soundfile::older
