#pragma once

#include "host/routine.h"
#include "host/types.h"

// The stand-in's players play into a speaker that only tests listen to.

// What was played since the last time that it was asked, as 16-bit stereo at 44.1 kHz. Answers the
// number of frames; the samples stay the host's until the next call.
HOST_ROUTINE(0x7D0001, StandInTakeHeardSound, u32(const i16** samples));
