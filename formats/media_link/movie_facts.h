#pragma once

#include "formats/media_link/link_settings.h"
#include "host/movies.h"

// What a movie says for its link. Both throw std::bad_alloc.
namespace media_link {

// How it wants to be played: by its volume and its user data.
LinkSettings PlaybackOf(Movie movie);

// Where its default data reference points, and what type of data is there, if that is known and the
// settings do not say it.
Status TakeLocation(Movie movie, LinkSettings& settings);

}  // namespace media_link
