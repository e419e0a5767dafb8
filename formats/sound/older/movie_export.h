#pragma once

#include <memory>

#include "formats/sound/older/track_mix.h"

namespace soundfile::older {

// The given track or, for 0, all sound tracks that are heard; none unless the first description of
// each is of a version that the mixer knows. Throws std::bad_alloc.
Status FindTracks(Movie movie, Track track, exporting::Tracks& tracks);

// A client may take a movie into handles piece by piece. The mix goes on for a piece that begins
// where the last one ended, so that no sample is lost or repeated at the join.
class MovieExport {
 public:
  // `chosen` may be null. Throws std::bad_alloc.
  Status Write(const Exporter& exporter, SoundDescHandle chosen, const MovieRange& range,
               SoundOutput& output);
  // The next piece begins anew.
  void Forget() { paused_ = {}; }

 private:
  // Times are those of the movie.
  struct Paused {
    bool GoesOnWith(const MovieRange& range, const exporting::Tracks& wanted) const;

    std::unique_ptr<TrackMix> mix;
    exporting::Tracks tracks;
    i64 start = 0, end = 0;  // of the last piece
    i64 reached = 0;         // where its samples ended
    bool forgivesRounding = false;
  };

  Paused paused_;
};

}  // namespace soundfile::older
