#include "formats/movie_sources.h"

#include "export/track_search.h"

namespace formats {

MovieSources::~MovieSources() {
  for (const DataSource& source : sources_)
    DisposeDataProcs(&exporter_, source.property, source.fetch, source.refCon);
}

Status MovieSources::Add(FourCC kind) {
  DataSource& source = sources_.emplace_back(DataSource{.kind = kind});
  if (const ComponentResult result =
          NewDataProcs(&exporter_, kind, &source.timeScale, movie_, track_, start_, duration_,
                       &source.property, &source.fetch, &source.refCon)) {
    sources_.pop_back();
    return static_cast<Status>(result);
  }
  return static_cast<Status>(CallMovieExporterAddDataSource(exporter_.self, kind, source.timeScale,
                                                            &source.trackId, source.property,
                                                            source.fetch, source.refCon));
}

Status MovieSources::AddIfPresent(FourCC kind) {
  // The child opens the sound of any track, and finds out only later that there is none.
  if (!(kind == 'soun' ? exporting::IsHeard : exporting::IsSeen)(movie_, track_)) return kSuccess;
  const Status status = Add(kind);
  return status == kNoTrack ? kSuccess : status;
}

}  // namespace formats
