#pragma once

#include <string>
#include <string_view>

#include "host/owned_handle.h"
#include "host/owned_movie.h"

// Movie files that commands name.

// Makes an 'alis' data reference.
Status AliasOfFile(std::string_view name, OwnedHandle& alias);

// An active movie of a movie file, or of what an importer opens; null after a failure, which has
// been told to the user.
OwnedMovie ReadMovieFile(const char* name);

// Why a file could not be read or written, in words where there are some.
std::string ReasonOf(Status status);
