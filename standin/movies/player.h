#pragma once

#include "standin/movies/movie.h"

// Plays the sound of a movie by the host's ticks, always at its normal speed, and stops at its end.
struct MoviePlayer {
  Instance self = 0;
  Movie movie = nullptr;
  i64 frame = 0;     // of the speaker, from the movie's beginning
  u32 lastTick = 0;  // up to which it has played

  // From the movie's current time; at its end, from the beginning.
  void Start(Fixed rate);
  Status Idle();
};

constexpr ComponentSpec kPlayerSpec{'play', 'soun', 'brnl', 0, 0};

// Interleaved stereo.
inline std::vector<i16> heardSound;
