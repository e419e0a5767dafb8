#pragma once

#include "standin/drawing/ports.h"
#include "standin/movies/movie.h"

// What the host has to do with the component that handles a media. Those that need it open the
// handler first.

// Does nothing when it is open.
Status OpenHandler(MediaRecord& media);
void CloseHandler(MediaRecord& media);
MediaRecord* MediaOfHandler(Instance handler);  // null for none

// Tells the handlers that are open whether the movie is active, and its rate.
void TellPlaying(const MovieRecord& movie);

// Has a handler that said it is shown draw its track as it is at a time of the movie.
Status DrawByHandler(TrackRecord& track, i64 time, const PortState& port);

// For files. The handler of a timecode turns the numbers of its descriptions between native and
// stored order, and has an atom of its own; one that is too short for it stays as it is. A host may
// lack the handler. These throw std::bad_alloc.
inline bool HandlerStoresItself(const MediaRecord& media) { return media.type == 'tmcd'; }
Status TurnByHandler(MediaRecord& media, bool forFile, std::vector<u8>& description);
Status GetAtomOfHandler(MediaRecord& media, std::vector<u8>& atom);
Status GiveAtomToHandler(MediaRecord& media, std::span<const u8> atom);
