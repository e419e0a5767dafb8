#pragma once

#include "export/sound/sound_settings.h"

// The sound that a movie has, or one of its tracks. All throw std::bad_alloc.
namespace soundfile {

// Linear PCM that loses nothing of its mix.
Status DescribeOwnSound(Movie movie, Track track, exporting::StreamSound& sound);

// Enabled sound tracks, or the one that is given.
std::vector<Track> SoundTracksOf(Movie movie, Track track);

}  // namespace soundfile
