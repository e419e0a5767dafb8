#pragma once

#include "standin/drawing/ports.h"
#include "standin/movies/movie.h"

// What a movie shows: the tracks that are seen, in its box. Or one track alone, enabled or not.
struct Scene {
  static Scene Of(MovieRecord& movie);
  static Scene Of(TrackRecord& track);

  MovieRecord& movie;
  Rect box;
  std::vector<TrackRecord*> tracks;  // from the back to the front
};

// Draws the scene at a time of its movie, whose end shows the last picture. What no track covers of
// the box gets the port's background. A track that fails is left out, and its status is answered.
Status DrawScene(const Scene& scene, i64 time, const PortState& port);

// The same as a new picture; none of an empty box.
Status RecordScene(const Scene& scene, i64 time, HeapHandle& picture);
