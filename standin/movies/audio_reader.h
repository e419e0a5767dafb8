#pragma once

#include <map>

#include "standin/movies/track_sound.h"
#include "standin/sound/property_answer.h"

// Sums the sound tracks of a movie into one stream of linear PCM. Its callers see to it that the
// movie is still there.
struct MovieAudioReaderRecord {
  explicit MovieAudioReaderRecord(MovieRecord& source) : movie(&source) {}

  // Those that it reads: the one that a client chose, or all that are enabled.
  std::vector<const TrackRecord*> Tracks() const;

  // Frames is the number wanted, and becomes the number read, also when a failure follows them.
  Status Read(u32& frames, SoundBufferList& data, bool& hasEnded);

  Status FindProperty(FourCC propertyClass, FourCC id, MaybeAnswer& answer) const;
  static bool IsSettable(FourCC id) { return id != 'mssz' && id != 'dura'; }
  Status SetProperty(FourCC propertyClass, FourCC id, std::span<const u8> value);

  MovieRecord* const movie;

 private:
  // What the client chose, and else the most that the tracks have.
  struct Output {
    StreamFormatRecord format;
    ChannelLayout layout;
    u32 sourceBits;
  };

  Status FindOutput(Output& output) const;
  Status Begin();
  i64 EndFrame(const SoundListener& listener) const;
  Status ReadBlock(u32 frames, SoundBufferList& data, u32 firstFrame);

  MaybeAnswer PropertyOfOutput(const Output& output, FourCC id) const;
  Status SetTrack(std::optional<Track> track);
  Status SetTime(std::optional<TimeRecord> time);
  Status SetFormat(std::optional<StreamFormatRecord> format);
  Status SetLayout(std::optional<ChannelLayout> layout);

  i32 onlyTrack_ = 0;  // its id
  bool isDiscrete_ = false;
  TimeRecord start_{0, 1, nullptr};
  std::optional<StreamFormatRecord> format_;
  std::optional<ChannelLayout> layout_;
  StoredProperties kept_{{{'xaud', 'qual'}, {64, 0, 0, 0}}};  // which change nothing here

  // From the first read to the next change of the output.
  std::optional<SoundListener> listener_;
  std::map<i32, TrackSound> sounds_;  // by track id
  f64 secondsRead_ = 0;               // since the start
  i64 frame_ = 0;
  std::vector<Sample> sum_;
  std::vector<u8> bytes_;
};
