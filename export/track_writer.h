#pragma once

#include <memory>

#include "export/data_file.h"
#include "export/data_source.h"

namespace exporting {

// Where the tracks of an export go: their samples into the file, references to them into the movie.
struct TrackDestination {
  Movie movie;
  FileAppender& file;
};

// Turns what one data source delivers into a track. The movie's writer takes all tracks through the
// same passes, and within a pass through the same steps; only the final pass writes.
class TrackWriter {
 public:
  explicit TrackWriter(const DataSource& source) : source_(source) {}
  TrackWriter(const TrackWriter&) = delete;
  virtual ~TrackWriter() = default;

  const DataSource& Source() const { return source_; }
  virtual i32 KilobitsPerSecond() const = 0;  // 0 when that is not known

  virtual i32 MostPasses() const { return 1; }
  virtual bool WantsFinalPass() const { return true; }
  virtual Status BeginPass(bool /*final*/) { return kSuccess; }
  // How much of the whole export will be done after this pass, up to 1.
  virtual f64 PassEnd() const { return 1; }
  // Goes on towards that time of the source; kEndOfData when the source has ended. It is called
  // until the time is reached: what takes long does a part, so that the client is asked in between.
  virtual Status AdvanceTo(i64 time) = 0;
  virtual bool HasReached(i64 /*time*/) const { return true; }
  virtual Status EndPass() { return kSuccess; }

  // After the final pass. A source that had no data leaves no track.
  virtual Status Finish() = 0;

 protected:
  const DataSource source_;
};

using OwnedTrackWriter = std::unique_ptr<TrackWriter>;

// A new track of the movie, while its samples are added.
struct NewTrack {
  Track track = nullptr;
  Media media = nullptr;

  explicit operator bool() const { return media != nullptr; }

  Status Create(Movie movie, FourCC kind, i32 timeScale, Fixed width = 0, Fixed height = 0);
  // Places all that the media holds at the track's beginning.
  Status Place() const;
};

}  // namespace exporting
