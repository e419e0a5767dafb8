#pragma once

#include <memory>

#include "formats/sound/last_piece.h"
#include "formats/sound/older/track_mix.h"

namespace soundfile::older {

// The given track or, for 0, all sound tracks that are heard; none unless the first description of
// each is of a version that the mixer knows. Throws std::bad_alloc.
Status FindTracks(Movie movie, Track track, exporting::Tracks& tracks);

// Writes ranges of a movie's sound. The mix goes on from piece to piece.
class MovieExport {
 public:
  // `chosen` may be null. Throws std::bad_alloc.
  Status Write(const Exporter& exporter, SoundDescHandle chosen, const MovieRange& range,
               SoundOutput& output);
  // The next piece begins anew.
  void Forget() { paused_ = {}; }

 private:
  struct Paused {
    std::unique_ptr<TrackMix> mix;
    exporting::Tracks tracks;
    LastPiece last;
  };

  Paused paused_;
};

}  // namespace soundfile::older
