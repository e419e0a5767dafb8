#pragma once

#include "export/data_file.h"
#include "host/movies.h"
#include "host/owned_handle.h"

namespace exporting {

// The file that a movie is written to: its samples first, then its header. What was made of it is
// deleted again unless it is kept.
class MovieFile {
 public:
  MovieFile() = default;
  MovieFile(const MovieFile&) = delete;
  ~MovieFile();

  // Names the destination, or a temporary file beside it; kNoHandler where there can be none.
  Status Name(DataRef destination, bool temporary);
  DataRef Reference() const { return reference_; }
  Instance Handler() const { return handler_.Get(); }

  Status Create(FourCC fileType);  // 0 sets none
  // Begins the atom of the media data.
  Status WriteHeader();
  FileAppender& Samples() { return *appender_; }
  void ReserveSpace(i64 bytes) const;

  // Writes the movie's header, and closes the file.
  Status Store(Movie movie);
  void Keep() { made_ = false; }

 private:
  OwnedInstance handler_;
  OwnedHandle temporary_;
  DataRef reference_{};
  std::optional<FileAppender> appender_;
  bool made_ = false;
};

}  // namespace exporting
