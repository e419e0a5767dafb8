#pragma once

#include "standin/movies/file/movie_format.h"
#include "standin/movies/file/stored_samples.h"

namespace movie_file {

// The 'moov' atom of a movie whose tracks have these samples, `shift` bytes behind their offsets.
// It fails only where a media's handler does.
Status WriteMovieAtom(const MovieRecord& movie, std::span<const StoredRuns> samples, Form form,
                      u64 shift, std::vector<u8>& atom);

}  // namespace movie_file
