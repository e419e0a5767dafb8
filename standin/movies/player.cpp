/*
 * Renders a movie's sound as the tick clock advances and appends it to `heardSound`. Start fixes
 * the position, the rate and the tick to count from; each Idle turns the ticks since then into
 * frames, reads them and moves the position on. The position is kept in speaker frames, as the
 * movie's time is derived from it and usually coarser. A rate of 0 means stopped, which Idle sets
 * itself at the end or after a failure.
 */
#include "standin/movies/player.h"

#include "standin/movies/audio_reader.h"
#include "standin/movies/movie_times.h"
#include "standin/system/clock.h"

namespace {

using enum StreamFormatRecord::FormatFlag;

constexpr i32 kRate = 44100;
constexpr StreamFormatRecord kSpeaker{kRate, 'lpcm', kSigned | kPacked, 4, 1, 4, 2, 16, 0};

template <class T>
std::span<const u8> BytesOf(const T& value) {
  return GivenBytes(&value, sizeof value);
}

i32 TimeOf(const MovieRecord& movie, i64 frame) {
  return static_cast<i32>(frame * movie.timeScale / kRate);
}

}  // namespace

void MoviePlayer::Start(Fixed rate) {
  if (movie->time >= DurationOf(*movie)) movie->time = 0;
  // The finer position is kept unless the movie's time was changed elsewhere. At 600 ticks a
  // second, frame 100 is tick 1, which alone would lead back to frame 73.
  if (movie->time != TimeOf(*movie, frame)) frame = i64{movie->time} * kRate / movie->timeScale;
  movie->rate = rate;
  lastTick = tickClock.Now();
}

// Each time has a reader of its own, as tracks may have come and gone in between.
Status MoviePlayer::Idle() {
  constexpr u32 kMostTicks = 60 * kTicksPerSecond;
  if (movie->rate == 0) return kSuccess;
  // The unsigned difference stays right when the tick counter wraps. At most a minute is rendered
  // at once; `lastTick` advances by just that much, so the rest follows in later calls.
  const u32 ticks = std::min(tickClock.Now() - lastTick, kMostTicks);
  lastTick += ticks;
  u32 frames = ticks * (kRate / kTicksPerSecond);
  std::vector<i16> sound(frames * kSpeaker.channelsPerFrame);
  if (sound.empty()) return kSuccess;

  MovieAudioReaderRecord reader(*movie);
  reader.SetProperty('xaud', 'asbd', BytesOf(kSpeaker));
  reader.SetProperty('xmov', 'time', BytesOf(TimeRecord{frame, kRate, nullptr}));
  SoundBufferList list{
      1, {{kSpeaker.channelsPerFrame, frames * kSpeaker.bytesPerFrame, sound.data()}}};
  bool hasEnded = false;
  const Status status = reader.Read(frames, list, hasEnded);
  heardSound.insert(heardSound.end(), sound.begin(),
                    sound.begin() + frames * kSpeaker.channelsPerFrame);
  frame += frames;
  // At the end the exact duration is stored, as a time rounded down from frames could fall short
  // of it and Start would not begin anew.
  movie->time = hasEnded ? static_cast<i32>(DurationOf(*movie)) : TimeOf(*movie, frame);
  if (hasEnded || status != kSuccess) movie->rate = 0;
  return status;
}
