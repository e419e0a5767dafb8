#pragma once

#include "host/component_call.h"
#include "host/movies.h"

// To the player that HostMoviePlayerCreate answers, or one opened as component 'play' (subtype
// 0x00737464).

// Each with its parameter.
enum PlayerAction : i16 {
  kPlayerStop = 8,      // 0
  kPlayerPrepare = 21,  // 1; sent once to a new player
  kPlayerGetRate = 42,  // Fixed*
  kPlayerPlay = 55,     // the rate itself, cast to a pointer
  kPlayerText = 59,     // Handle*: characters alone, released by the caller
};

// Other actions answer 0.
COMPONENT_CALL(101, CallPlayerAction,
               ComponentResult(Instance player, i16 action, void* parameter));
// Gives the player time, every 500 ms while it plays; the movie's time only moves in here.
COMPONENT_CALL(102, CallPlayerIdle, ComponentResult(Instance player));
