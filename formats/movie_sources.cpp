/*
 * Makes the data sources of one movie or track and registers them with an exporter for as long as
 * the object lives. SwitchOn turns on properties of the exporter's child and keeps their former
 * values, Add makes the procs and hands them over, and the destructor disposes of the procs and
 * puts the properties back.
 */
#include "formats/movie_sources.h"

#include "export/track_search.h"
#include "host/component_calls.h"

namespace formats {

MovieSources::MovieSources(Exporter& exporter, Movie movie, Track track, i32 start, i32 duration)
    : exporter_(exporter), movie_(movie), track_(track), start_(start), duration_(duration) {
  // A track without its movie still tells the exporter which movie it is from.
  exporter_.exportedMovie = movie || !track ? movie : HostTrackGetMovie(track);
}

MovieSources::~MovieSources() {
  for (const DataSource& source : sources_)
    DisposeDataProcs(&exporter_, source.property, source.fetch, source.refCon);
  for (const auto& [property, before] : switchesBefore_)
    CallComponentSetProperty(exporter_.child.Get(), 'spit', property, sizeof before, &before);
  exporter_.exportedMovie = nullptr;
}

void MovieSources::SwitchOn(FourCC property) {
  const Instance child = exporter_.child.Get();
  const Bool8 on = 1;
  Bool8 before = 0;
  // What cannot be read is not switched on either, as there would be no value to put back.
  if (CallComponentGetProperty(child, 'spit', property, sizeof before, &before, nullptr)) return;
  switchesBefore_.emplace_back(property, before);
  CallComponentSetProperty(child, 'spit', property, sizeof on, &on);
}

Status MovieSources::Add(FourCC kind) {
  DataSource& source = sources_.emplace_back(DataSource{.kind = kind});
  if (const ComponentResult result =
          NewDataProcs(&exporter_, kind, &source.timeScale, movie_, track_, start_, duration_,
                       &source.property, &source.fetch, &source.refCon)) {
    // The destructor disposes of the procs of each entry, and this one has got none.
    sources_.pop_back();
    return static_cast<Status>(result);
  }
  // A source that is refused here stays in the list, so that its procs are still disposed of.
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
