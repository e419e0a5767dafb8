#pragma once

#include "export/data_source.h"

namespace avi {

// How many frames a second a file needs for the pictures of a movie's source, as far as its first
// ones tell; 0 for a movie that has none, or whose pictures are too short for a rate.
Status FindMovieRate(const exporting::DataSource& video, bool beginsWithinPicture, Fixed& rate);

}  // namespace avi
