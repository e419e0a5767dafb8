#pragma once

#include <array>
#include <list>
#include <optional>
#include <vector>

#include "host/audio_converters.h"
#include "host/movie_exporter_calls.h"

namespace exporting {

// An exporter's copies of what its client attached to the sound of the movie (property 'regm') and
// of single tracks ('regt'). A copy that is replaced, removed or left at the end has its dispose
// procedure called once. Setting throws std::bad_alloc.
class ExportRecords {
 public:
  void SetOfMovie(const MovieExportRecord& record);
  Status SetOfTrack(const TrackExportRecord& record);

  // Answers hold no blocks.
  MovieExportRecord OfMovie() const;
  Status GetOfTrack(TrackExportRecord& record) const;  // which names the track

  bool Empty() const { return !movie_ && tracks_.empty(); }

  // Hands those that are present to a reader; `any` becomes true when there is one.
  Status PassTo(MovieAudioReader reader, bool& any) const;

 private:
  class Copy {
   public:
    explicit Copy(const MovieExportRecord& record);
    Copy(const Copy&) = delete;
    ~Copy();

    MovieExportRecord WithoutBlocks() const { return record_; }
    MovieExportRecord ForReader() const;

   private:
    MovieExportRecord record_;
    std::array<std::vector<u8>, 2> blocks_;
  };
  struct OfTrack {
    explicit OfTrack(Track of) : track(of) {}

    Track track;
    std::optional<Copy> copy;  // none after the track's media refused it
  };

  std::optional<Copy> movie_;
  std::list<OfTrack> tracks_;
};

}  // namespace exporting
