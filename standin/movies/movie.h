#pragma once

#include "standin/drawing/regions.h"
#include "standin/memory/handles.h"
#include "standin/memory/objects.h"
#include "standin/movies/edit_list.h"
#include "standin/movies/media.h"
#include "standin/movies/track_decoder.h"
#include "standin/movies/user_data.h"
#include "standin/system/fixed_point.h"

// A movie owns its tracks, a track its media. Only what these records hold is kept; durations, next
// times and the box follow from it.

constexpr Matrix kUnchangingMatrix{{{kFixedOne, 0, 0}, {0, kFixedOne, 0}, {0, 0, kFixedOne}}};

struct TrackRecord {
  TrackRecord(MovieRecord& owner, i32 trackId) : movie(owner), id(trackId) {}

  MovieRecord& movie;
  i32 id;
  bool enabled = true;
  EditList edits;                                 // only gaps while there is no media
  std::map<FourCC, std::vector<i32>> references;  // ids of other tracks, by the kind of reference

  Fixed width = 0, height = 0;
  Matrix matrix = kUnchangingMatrix;
  std::optional<Region> clip;  // in its own rectangle, before the matrix
  i16 layer = 0;               // the lower number is in front

  i16 volume = 0;
  bool silenced = false;

  OwnedObject<MediaRecord> media;  // null until it is made
  TrackDecoder decoder;
};

struct MovieRecord {
  i32 timeScale = 600;
  i32 nextTrackId = 1;
  Matrix matrix = kUnchangingMatrix;
  i16 volume = kFullVolume;
  OwnedObject<UserDataRecord> userData;

  // Neither files nor copies keep what follows.
  bool active = false;
  i32 time = 0;
  Fixed rate = 0;
  u32 playbackFlags = 0;
  StoredProperties properties;

  Port drawPort = nullptr;
  Device drawDevice = nullptr;

  HeapHandle defaultReference;
  FourCC defaultReferenceType = 0;
  SharedPlace defaultPlace;

  ProgressCallback progress = nullptr;
  void* progressRefCon = nullptr;

  // Last, so that media handlers find their movie whole while they are closed.
  std::vector<OwnedObject<TrackRecord>> tracks;
};

// Each of these answers null without memory.
OwnedObject<MovieRecord> NewMovieRecord();
TrackRecord* AddTrack(MovieRecord& movie, i32 id);  // the id is below INT32_MAX
// Without a place its samples lie in the host's memory.
MediaRecord* AddMedia(TrackRecord& track, FourCC type, i32 timeScale, SharedPlace place);

// Where media that are made later without a reference of their own have their samples.
Status SetDefaultReference(MovieRecord& movie, Handle dataRef, FourCC type, PlaceAccess access);

// Also takes out what other tracks refer to it with.
void RemoveTrack(TrackRecord& track);
TrackRecord* TrackById(const MovieRecord& movie, i32 id);

// Enabled, with media that can be seen, or heard.
bool IsSeen(const TrackRecord& track);
bool IsHeard(const TrackRecord& track);

Rect RectOf(const TrackRecord& track);  // (0, 0, width, height)
// From that rectangle to the movie's port, and where that puts it.
Matrix DisplayMatrixOf(const TrackRecord& track);
Rect BoxOf(const TrackRecord& track);
// Around the boxes of the tracks that are seen; empty without one.
Rect BoxOf(const MovieRecord& movie);
