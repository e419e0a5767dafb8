#pragma once

#include "host/component_call.h"
#include "host/movies.h"

// Player = the Instance that HostMoviePlayerCreate answers, or the default component 'play'
// (subtype 0x00737464).

// 8 stop (0); 21 sent once with 1 to a new player; 42 writes the play rate to a Fixed* (0 =
// stopped); 55 start at a rate (the Fixed itself cast to the pointer, 0x10000 = normal); 59 a
// Handle of characters without length byte, released by the caller. Unknown actions: 0.
COMPONENT_CALL(101, CallPlayerAction,
               ComponentResult(Instance player, i16 action, void* parameter));
// Periodic service, every 500 ms while playing; the movie's time moves only in here.
COMPONENT_CALL(102, CallPlayerIdle, ComponentResult(Instance player));
