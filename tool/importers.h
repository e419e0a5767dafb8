#pragma once

#include "host/owned_movie.h"

// Makes an active movie of a file that one of the registered importers opens; kNoMovieInFile when
// none does.
Status ImportFile(Handle alias, OwnedMovie& movie);
