#pragma once

#include "host/components.h"
#include "host/owned_movie.h"

// Has video settings, in which a compressor is chosen, keep what the movie's pictures would lose:
// the shape of their pixels or, in DV frames, that on television, and the order of their fields. A
// file that does not describe its pictures has a place for the shape of DV frames alone.
Status KeepPicturesOf(Movie movie, bool fileDescribesPictures, Instance video);
