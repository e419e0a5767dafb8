#pragma once

#include "standin/movies/movie.h"

namespace movie_file {

// Makes a movie of the contents of a 'moov' atom, which must not lie in a handle. They come from
// `file`, or without one from a copy. What else a file names is not opened: such samples are
// missing.
Status ReadMovieAtom(std::span<const u8> contents, const SharedPlace& file,
                     OwnedObject<MovieRecord>& movie);

}  // namespace movie_file
