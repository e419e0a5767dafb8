#pragma once

#include <string_view>

#include "host/owned_handle.h"
#include "host/owned_movie.h"

// Movie files that commands name.

// Makes an 'alis' data reference.
Status AliasOfFile(std::string_view name, OwnedHandle& alias);

// An active movie of a movie file, or of what an importer opens.
Status OpenMovieFile(std::string_view name, OwnedMovie& movie);
// The same; null after a failure, which has been told to the user.
OwnedMovie ReadMovieFile(const char* name);
