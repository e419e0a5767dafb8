#pragma once

#include "host/components.h"
#include "host/owned_movie.h"

// Has video settings, in which a compressor is chosen, keep what the movie's pictures would lose:
// the shape of their pixels or, in DV frames, that on television.
Status KeepPicturesOf(Movie movie, Instance video);
