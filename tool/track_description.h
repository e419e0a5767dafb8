#pragma once

#include "host/owned_handle.h"
#include "host/owned_movie.h"

// Of the track's first samples; empty when it has none.
OwnedHandle DescriptionIn(Track track);

// Of the movie's first track with sound; 0 without one.
FourCC SoundCodecOf(Movie movie);

// DV has samples of 12 bits at its lowest rate, which are decoded to 16.
bool HasTwelveBits(Movie movie, f64 soundRate);
