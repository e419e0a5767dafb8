#pragma once

#include <memory>

#include "formats/sound/last_piece.h"
#include "formats/sound/movie_stream.h"
#include "formats/sound/output_choice.h"

namespace soundfile {

constexpr Status kRangeTooLong = -1309;  // its sound would not fit sizes of 32 bits

// Writes ranges of a movie's sound. The stream stays open from piece to piece.
class MovieExport {
 public:
  // Throws std::bad_alloc.
  Status Write(const Exporter& exporter, const MovieRange& range, OutputChoice& choice,
               const exporting::ExportRecords& records, SoundOutput& output);

  // After a change of the settings.
  void Forget() { run_.reset(); }

 private:
  // What has to stay the same from piece to piece.
  struct Source {
    Movie movie;
    i32 duration, timeScale;
    std::vector<Track> tracks;
    i32 soundEnd;

    bool operator==(const Source&) const = default;
  };

  struct Run {
    Source source;
    MovieStream stream = {};
    i64 endFrame = 0;  // of the sound, as far as movie time and the records tell
    LastPiece last = {};

    i64 FramesIn(i64 time) const;
    Status WritePiece(const MovieRange& range, exporting::ProgressClient progress,
                      SoundOutput& output);
  };

  static Status Examine(const MovieRange& range, Source& source);

  std::unique_ptr<Run> run_;
};

}  // namespace soundfile
