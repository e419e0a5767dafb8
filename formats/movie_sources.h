#pragma once

#include <vector>

#include "formats/exporter.h"

namespace formats {

// Selector 136: the data sources of one movie, which are among the exporter's while this lasts.
class MovieSources {
 public:
  MovieSources(Exporter& exporter, Movie movie, Track track, i32 start, i32 duration);
  MovieSources(const MovieSources&) = delete;
  ~MovieSources();

  // Switches a property of the child on for as long as this lasts; before Add, as the child looks
  // at it there. One that refuses goes on without.
  void SwitchOn(FourCC property);

  // Kind is 'vide' or 'soun'. Both throw std::bad_alloc.
  Status Add(FourCC kind);
  // A movie or track that has nothing of that kind is no failure.
  Status AddIfPresent(FourCC kind);

  // Null for what was not added.
  const DataSource* Find(FourCC kind) const {
    const auto found = std::ranges::find(sources_, kind, &DataSource::kind);
    return found != sources_.end() ? &*found : nullptr;
  }

  // Has the exporter write its file.
  ComponentResult Write(Handle dataRef, FourCC refType) const {
    return CallMovieExporterFromDataSources(exporter_.self, dataRef, refType);
  }

 private:
  Exporter& exporter_;
  const Movie movie_;
  const Track track_;
  const i32 start_, duration_;
  std::vector<DataSource> sources_;  // with the track id 0 until they are registered
  std::vector<std::pair<FourCC, Bool8>> switchesBefore_;
};

}  // namespace formats
