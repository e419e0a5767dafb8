#pragma once

#include <filesystem>

#include "host/owned_movie.h"
#include "support/types.h"

// The file that an exporter of a subtype wrote, as a movie. AVI and WAVE files have to be
// uncompressed, of 16 bits. Throws
// where the file can't be opened.
OwnedMovie ReopenedMovie(FourCC subtype, const std::filesystem::path& file);
