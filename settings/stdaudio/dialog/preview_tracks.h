#pragma once

#include "host/movies.h"
#include "settings/stdaudio/dialog/excerpt.h"
#include "settings/stdaudio/instance.h"

// Each fills an empty track. Its samples stay where they are, and have to outlast it.
namespace stdaudio {

ComponentResult FillSourceTrack(Track track, const Excerpt& excerpt);

// With what a second instance with the same output makes of the excerpt; the packets go to the end
// of the handle. A conversion without any is a failure.
ComponentResult FillConvertedTrack(Track track, const Excerpt& excerpt, const Audio& audio,
                                   Handle packets);

}  // namespace stdaudio
