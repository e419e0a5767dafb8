#include "formats/movie_sources.h"

namespace formats {

MovieSources::~MovieSources() {
  for (const DataSource& source : sources_) {
    exporter_.sources.Remove(source.trackId);
    DisposeDataProcs(&exporter_, source.property, source.fetch, source.refCon);
  }
}

Status MovieSources::Add(FourCC kind) {
  const Status status = AskChild(kind);
  return status ? status : RegisterLast();
}

Status MovieSources::AddIfPresent(FourCC kind) {
  const Status status = AskChild(kind);
  if (status == kSuccess) return RegisterLast();
  return status == kOutOfMemory ? status : kSuccess;
}

Status MovieSources::AskChild(FourCC kind) {
  DataSource& source = sources_.emplace_back(DataSource{.kind = kind, .trackId = 0});
  const ComponentResult result =
      NewDataProcs(&exporter_, kind, &source.timeScale, movie_, track_, start_, duration_,
                   &source.property, &source.fetch, &source.refCon);
  if (result != kSuccess) sources_.pop_back();
  return static_cast<Status>(result);
}

Status MovieSources::RegisterLast() {
  DataSource& source = sources_.back();
  return static_cast<Status>(
      CallMovieExporterAddDataSource(exporter_.self, source.kind, source.timeScale, &source.trackId,
                                     source.property, source.fetch, source.refCon));
}

}  // namespace formats
