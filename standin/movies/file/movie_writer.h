#pragma once

#include "standin/movies/file/movie_format.h"
#include "standin/movies/file/stored_samples.h"

namespace movie_file {

// The 'moov' atom of a movie whose tracks have these samples, `shift` bytes behind their offsets.
std::vector<u8> WriteMovieAtom(const MovieRecord& movie, std::span<const StoredRuns> samples,
                               Form form, u64 shift = 0);

}  // namespace movie_file
