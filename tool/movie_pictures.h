#pragma once

#include "host/image_records.h"
#include "host/owned_movie.h"

// What the pictures of a movie are, as far as the first of them are described.
struct MoviePictures {
  i32 width = 0, height = 0;  // as they are shown
  FourCC codec = 0;
  bool are625x50 = false;  // as that system of television stores them
  PixelAspect pixel{};     // not given where it is not known, or lost as they are shown
  PictureFields fields{};  // none where their rows are not shown as they are stored

  bool LowerFieldComesFirst() const { return fields.order == 6 || fields.order == 14; }
};

MoviePictures PicturesOf(Movie movie);

// Television has pictures of two shapes. Those of another one get bars.
struct TelevisionShape {
  bool isWide, isFilled;
};
TelevisionShape ShapeOnTelevision(const MoviePictures& pictures);
