#pragma once

#include <memory>

#include "host/movies.h"

// A movie that is disposed of with its owner, which leaves its own status in HostMovieError.
struct MovieDisposer {
  void operator()(Movie movie) const { HostMovieDispose(movie); }
};
using OwnedMovie = std::unique_ptr<MovieRecord, MovieDisposer>;
