#pragma once

#include <deque>

#include "export/track_search.h"
#include "formats/sound/exporter.h"
#include "formats/sound/older/output_stage.h"
#include "formats/sound/older/track_source.h"
#include "formats/write_progress.h"

namespace soundfile::older {

// The sound of some tracks through the host's older sound components. Throws std::bad_alloc.
//
//   EditWalk -> TrackSource -> mixer -> compressor -> SoundOutput
class TrackMix {
 public:
  // Start and end are times of the movie.
  Status Open(CodecParameters sound, const exporting::Tracks& tracks, i32 start, i32 end);
  // As a header has to describe it.
  const CodecParameters& Sound() const { return sound_; }

  // Writes the next frames, raised to whole packets; fewer only where the sound ends.
  Status Write(i64 frames, const formats::WriteProgress& progress, SoundOutput& output,
               i64& written);

 private:
  Status AddTrack(Track track, i32 start, i32 end);

  CodecParameters sound_;
  std::deque<TrackSource> sources_;
  OutputStage stage_;  // ends before the sources that it calls
};

}  // namespace soundfile::older
