#pragma once

#include <functional>

#include "standin/movies/file/stored_samples.h"

namespace movie_file {

// A file that holds a movie with its samples, before it is written: the movie's atom first, then
// the samples of all tracks in turn, half a second each. The movie has to outlive it.
class FlatFile {
 public:
  // kReadFailed when bytes of samples are missing.
  Status Plan(const MovieRecord& movie, PacketSizer sizer);

  // Into an empty place. `report` learns the fraction done; a status from it stops the work.
  Status WriteTo(DataPlace& file, const std::function<Status(Fixed done)>& report) const;

 private:
  struct Stretch {
    DataPlace* place;
    u64 offset, bytes;
  };

  void AddStretch(DataPlace* place, u64 offset, u32 bytes);
  Status MakeHeader(const MovieRecord& movie, std::span<const StoredRuns> samples);

  std::vector<u8> header_;  // all that comes before the samples
  std::vector<Stretch> stretches_;
  u64 sampleBytes_ = 0;
};

}  // namespace movie_file
