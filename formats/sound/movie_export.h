#pragma once

#include <memory>

#include "formats/sound/movie_stream.h"
#include "formats/sound/output_choice.h"

namespace soundfile {

constexpr Status kRangeTooLong = -1309;  // its sound would not fit sizes of 32 bits

// Writes ranges of a movie's sound. The stream stays open for a range that begins where the last
// one ended, so that pieces join without a seam, also in the middle of a codec's state.
class MovieExport {
 public:
  // Throws std::bad_alloc.
  Status Write(const MovieRange& range, OutputChoice& choice,
               const exporting::ExportRecords& records, exporting::ProgressClient progress,
               SoundOutput& output);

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
    i64 framesLeft = 0;  // up to the end of the sound
    // The last piece ended at the first by the client's count, and at the second by its frames.
    i64 askedEnd = 0, writtenEnd = 0;

    bool GoesOnAt(i32 start, bool inPieces) const;
    i64 FramesIn(i64 time) const;
    Status WritePiece(const MovieRange& range, exporting::ProgressClient progress,
                      SoundOutput& output);
  };

  static Status Examine(const MovieRange& range, Source& source);

  std::unique_ptr<Run> run_;
};

}  // namespace soundfile
