#pragma once

#include "host/image_records.h"
#include "host/owned_movie.h"

// What the pictures of a movie are, as far as the first of them are described.
struct MoviePictures {
  i32 width = 0, height = 0;  // as they are shown
  PixelAspect pixel{};        // not given where it is not known, or lost as they are shown
};

MoviePictures PicturesOf(Movie movie);

// Television has pictures of two shapes. Those of another one get bars.
struct TelevisionShape {
  bool isWide, isFilled;
};
TelevisionShape ShapeOnTelevision(const MoviePictures& pictures);
