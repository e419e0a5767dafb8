#pragma once

#include "host/component_call.h"
#include "host/movies.h"

// To the player that HostMoviePlayerCreate answers, or one opened as component 'play' (subtype
// 0x00737464).

// Actions, with their parameter: 8 stops (0); 21 is sent once to a new player (1); 42 tells the
// playing rate (Fixed*); 55 begins to play (the rate itself, 0x10000 = normal, cast to a pointer);
// 59 answers a text (Handle*, characters alone, released by the caller). Others answer 0.
COMPONENT_CALL(101, CallPlayerAction,
               ComponentResult(Instance player, i16 action, void* parameter));
// Gives the player time, every 500 ms while it plays; the movie's time only moves in here.
COMPONENT_CALL(102, CallPlayerIdle, ComponentResult(Instance player));
