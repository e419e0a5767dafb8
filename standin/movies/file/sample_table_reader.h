#pragma once

#include "standin/movies/file/atom_reading.h"
#include "standin/movies/media.h"

namespace movie_file {

// Gives a media that has its descriptions the samples that the atoms of 'stbl' name. A few bytes
// can name thousands of millions: each run uses up an entry of some table, so time and memory grow
// with the tables and not with the samples.
void ReadSampleTables(const Children& tables, MediaRecord& media);

}  // namespace movie_file
