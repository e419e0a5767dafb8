#pragma once

#include "standin/movies/file/stored_samples.h"
#include "support/atoms.h"

namespace movie_file {

// Adds the atoms of 'stbl' but 'stsd'. The samples lie `shift` bytes behind their offsets.
void WriteSampleTables(const StoredRuns& runs, u64 shift, AtomBuilder& atoms);

}  // namespace movie_file
