#pragma once

#include <filesystem>

#include "host/owned_movie.h"
#include "support/types.h"

// The file that an exporter of a subtype wrote, as a movie. An AVI has to be uncompressed. Throws
// where the file can't be opened.
OwnedMovie ReopenedMovie(FourCC subtype, const std::filesystem::path& file);
