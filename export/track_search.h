#pragma once

#include <functional>
#include <vector>

#include "host/tracks.h"

// Finding the tracks of a movie that an export needs. Lists throw std::bad_alloc.
namespace exporting {

using Tracks = std::vector<Track>;

FourCC MediaTypeOf(Track track);  // 0 without media
bool HasSamples(Track track);     // a track of gaps alone may lack a description too

// A characteristic is what a media handler says of itself: 'eyes', 'ears', 'earx', 'noti'.
bool HasCharacteristic(Track track, FourCC characteristic);
// The same of the track if one is given, else of any enabled track of the movie.
bool HasCharacteristic(Movie movie, Track track, FourCC characteristic);

Tracks EnabledTracksWith(Movie movie, FourCC characteristic);
Tracks EnabledTracksOfType(Movie movie, FourCC mediaType);
// The track if one is given, else the enabled ones with sound.
Tracks SoundTracksOf(Movie movie, Track track);

// The enabled tracks that can be seen, text among them. One without a size, such as a list of
// chapters, is not.
Tracks SeenTracks(Movie movie);

// In each of its edits.
bool PlaysAtNormalSpeed(Track track);

// Whether all of a track's image descriptions are such.
bool AreDescribedAs(Track track, const std::function<bool(ImageDescHandle)>& isSuch);

// The tracks of a media type that others name as their chapters, each once.
Tracks ChapterTracks(Movie movie, FourCC mediaType);

// Whether the track or, for 0, the movie has something to export. A movie with nothing but text
// is not seen. Whoever asks whether there are pictures or sound asks these.
bool IsSeen(Movie movie, Track track);
bool IsHeard(Movie movie, Track track);

}  // namespace exporting
