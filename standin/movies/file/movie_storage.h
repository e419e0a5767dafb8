#pragma once

#include "standin/movies/file/stored_samples.h"

// A movie's atom among the others of a file, or alone as a copy.
namespace movie_file {

bool HoldsMovie(DataPlace& file);
// The first movie of a file.
Status OpenMovie(const SharedPlace& file, OwnedObject<MovieRecord>& movie);
// Closes the file's media data and adds the movie behind it, in place of any that it had. All
// samples must lie in that file.
Status StoreMovie(const MovieRecord& movie, PacketSizer sizer, DataPlace& file);

// A copy can be read as long as some movie has the places that it names.
Status WriteCopy(const MovieRecord& movie, PacketSizer sizer, std::vector<u8>& bytes);
Status ReadCopy(std::span<const u8> bytes, OwnedObject<MovieRecord>& movie);

// The header of an 'mdat' atom with that many bytes of samples: 8 bytes, or 16 from 4 GB on.
std::vector<u8> MediaDataHeader(u64 sampleBytes);

}  // namespace movie_file
