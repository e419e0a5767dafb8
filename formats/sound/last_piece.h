#pragma once

#include <algorithm>
#include <cstdlib>

#include "formats/sound/exporter.h"

namespace soundfile {

// A client may take a movie into sound resources piece by piece. The sound goes on for a piece that
// begins where the last one ended, so that no sample is lost or repeated at the join, also in the
// middle of a codec's state. Times are those of the movie.
struct LastPiece {
  i64 start = 0, end = 0;  // as the client asked for it
  i64 reached = 0;         // where its samples ended
  // Who began with the start of the movie wants all of it, and may round where a piece begins. Any
  // other client means the very time that it gives.
  bool mayBeRounded = false;

  bool IsFollowedBy(const MovieRange& next) const {
    const i64 mostRounding = mayBeRounded ? 5 : 0;
    return next.start > start &&
           std::min(std::abs(next.start - end), std::abs(next.start - reached)) <= mostRounding;
  }
  void Become(const MovieRange& range, i64 duration) {
    start = range.start;
    end = range.End();
    reached = start + duration;
  }
};

}  // namespace soundfile
