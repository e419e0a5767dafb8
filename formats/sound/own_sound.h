#pragma once

#include "export/sound/sound_settings.h"

namespace soundfile {

// The sound that a movie has, or one of its tracks, as linear PCM that loses nothing of its mix.
// Throws std::bad_alloc.
Status DescribeOwnSound(Movie movie, Track track, exporting::StreamSound& sound);

}  // namespace soundfile
