#pragma once

#include "export/data_source.h"

namespace avi {

constexpr Fixed kUsualRate = 12 << 16;

// How many frames a second a file needs for the pictures of a movie's source, as far as its first
// ones tell; 0 for a movie that has none.
Status FindMovieRate(const exporting::DataSource& video, bool beginsWithinPicture, Fixed& rate);

}  // namespace avi
