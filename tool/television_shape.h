#pragma once

#include "host/owned_movie.h"

// Television has pictures of two shapes. Has an exporter that writes either of them take the one
// that suits the movie, with bars around pictures of another shape.
Status KeepShapeOf(Movie movie, Instance exporter);
