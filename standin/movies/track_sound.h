#pragma once

#include <memory>

#include "standin/movies/movie.h"
#include "standin/sound/chain/sample_chain.h"
#include "standin/sound/channel_layout.h"

// What a track sounds like in the movie's time: through its edits, at its volume and balance, in
// the rate and channels of a listener. Frames count from the movie's beginning at that rate.

struct SoundListener {
  f64 rate;
  ChannelLayout layout;

  // Truncated, as clients convert times.
  i64 FrameAt(i64 time, i32 timeScale) const;
};

// What a description of a sound media says.
struct MediaSound {
  StreamFormatRecord format;
  ChannelLayout layout;
  std::vector<u8> settings;
};
Status DescribeSound(const MediaRecord& media, u32 description, MediaSound& sound);

// The frame at which a track with sound media ends.
i64 EndOfSound(const TrackRecord& track, const SoundListener& listener);

// Reads one track. It keeps no address of it, since clients edit movies between two calls.
class TrackSound {
 public:
  explicit TrackSound(SoundListener listener) : listener_(std::move(listener)) {}

  // Adds the sound from a frame on. Going on where the last call ended costs no new start.
  Status AddTo(const TrackRecord& track, i64 frame, std::span<Sample> sum);

 private:
  Status BeginEdit(const TrackRecord& track);
  Status Seek(const TrackRecord& track, const TrackEdit& edit);
  Status OpenChain(const TrackRecord& track, u32 description);
  Status AddWithinEdit(const TrackRecord& track, std::span<Sample> sum);
  Status Feed(const TrackRecord& track, std::size_t missingSamples, const SampleSink& sink);
  Status StartChain(const SampleRun& first, f64 firstFrame = 0);
  bool HasDrifted(const MediaRecord& media, const SampleRun& next) const;
  Status MeetSample(const TrackRecord& track, const SampleRun& next);
  f64 MediaTime(f64 unitsPerSecond) const;

  const SoundListener listener_;
  i64 frame_ = -1;
  i64 editStart_ = 0, editEnd_ = 0;  // frames; a pause in the edit ends it early
  i64 editMediaTime_ = 0;
  f64 editRate_ = 1;
  bool isPlaying_ = false;  // else silence follows what is ready, up to the edit's end
  i64 nextSample_ = 0;
  i64 chainTime_ = 0;   // of the sample with which the chain began
  i64 chainFrame_ = 0;  // that was due then

  // The chain stays from edit to edit while it fits.
  std::unique_ptr<SampleChain> chain_;
  u32 chainDescription_ = 0;
  f64 chainEditRate_ = 1;
  MediaSound sound_;
  std::vector<u8> bytes_;
  Queue<Sample> ready_;  // what it made beyond the last call's end
};
