#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "export/questions.h"
#include "export/sources/movie_source.h"

namespace formats {

using exporting::DataSource, exporting::DurationOf, exporting::LongestDuration;

// Questions about the settings of the source's track.
inline exporting::Questions QuestionsTo(const DataSource& source) {
  return exporting::Questions(
      [source](FourCC code, void* value) { return source.Ask(code, value, source.trackId); });
}

// The sources that an exporter was given. Track ids count from 1 and are never used twice.
class DataSources {
 public:
  // Selector 138. Throws std::bad_alloc.
  Status Add(DataSource source, i32* trackId) {
    if (!source.Complete() || !trackId) return kBadParameter;
    std::erase_if(sources_, exporting::WasReleased);
    source.trackId = added_ + 1;
    source.number = exporting::MovieSource::NumberOf(source);
    sources_.push_back(source);
    *trackId = ++added_;
    return kSuccess;
  }

  void Remove(DataPropertyProc property, DataFetchProc fetch, const void* refCon) {
    std::erase_if(sources_, [&](const DataSource& source) {
      return source.IsMadeOf(property, fetch, refCon);
    });
  }

  struct Chosen {
    std::optional<DataSource> video, sound;
  };

  // What selector 137 writes: of each kind the newest source, unless it was released. What a client
  // has written by itself stays for its next call, but does not go into a movie.
  Chosen Choose(Movie exported) {
    const i32 passedOver = exported ? written_ : 0;
    if (!exported) written_ = added_;
    return {Newest('vide', passedOver), Newest('soun', passedOver)};
  }

 private:
  std::optional<DataSource> Newest(FourCC kind, i32 behind) const {
    const auto found =
        std::find_if(sources_.rbegin(), sources_.rend(), [&](const DataSource& source) {
          return source.kind == kind && source.trackId > behind && !exporting::WasReleased(source);
        });
    return found != sources_.rend() ? std::optional(*found) : std::nullopt;
  }

  std::vector<DataSource> sources_;
  i32 added_ = 0, written_ = 0;  // the last track ids
};

}  // namespace formats
