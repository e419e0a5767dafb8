/*
 * Keeps the list of data sources that an exporter is given, and makes such a source of a movie.
 * NewDataProcs hands out two procedures and a reference, which a client can bring back through
 * AddDataSource, directly or behind procedures of its own. DisposeDataProcs undoes both steps. The
 * calls share exporter->sources, where a new source goes to the end with an id one above its
 * predecessor's.
 */
#include "export/movie/data_procs.h"

#include "export/movie/properties.h"

namespace exporting {

ComponentResult AddDataSource(MovieExporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon) {
  DataSource source{kind, timeScale, property, fetch, refCon};
  if (!source.Complete() || !trackId) return kBadParameter;
  source.number = MovieSource::NumberOf(source);
  // Released sources go before the id is taken from the last entry: with 1 and 2 left, the new
  // source gets 3.
  std::erase_if(exporter->sources, WasReleased);
  if (!exporter->sources.empty()) source.trackId = exporter->sources.back().trackId + 1;
  source.takesOlderRoad = IsOn(*exporter, kind == 'soun' ? 'smec' : 'vseq');
  source.fetchesTimesOnly = IsOn(*exporter, 'nssp');
  exporter->sources.push_back(source);
  *trackId = source.trackId;
  return kSuccess;
}

ComponentResult NewDataProcs(MovieExporter* exporter, FourCC kind, i32* timeScale, Movie movie,
                             Track track, i32 start, i32 duration, DataPropertyProc* property,
                             DataFetchProc* fetch, void** refCon) {
  if (!property || !fetch || !refCon) return kBadParameter;
  *property = nullptr;
  *fetch = nullptr;
  *refCon = nullptr;
  // A track alone is enough, as the host knows its movie. With neither, the call fails with the
  // three outputs already null.
  if (!movie && track) movie = HostTrackGetMovie(track);
  if (!movie || (kind != 'soun' && kind != 'vide')) return kBadParameter;

  OwnedSource source;
  if (const Status status =
          exporter->kind->openSource(*exporter, kind, {movie, track, start, duration}, source))
    return status;
  if (timeScale) *timeScale = source->TimeScale();
  *property = MovieSource::PropertyProc;
  *fetch = MovieSource::FetchProc;
  *refCon = source.release();
  return kSuccess;
}

ComponentResult DisposeDataProcs(MovieExporter* exporter, DataPropertyProc property,
                                 DataFetchProc fetch, void* refCon) {
  // The entry leaves the list before the object that its refCon may point to is deleted.
  std::erase_if(exporter->sources,
                [&](const DataSource& added) { return added.IsMadeOf(property, fetch, refCon); });
  // A client's own source is the client's to release, but it may have put procedures of its own
  // before those of a movie's.
  const DataSource ofMovie{.property = MovieSource::PropertyProc, .refCon = refCon};
  // A number of 0 means that refCon is not a movie's source, and it is left alone.
  if (MovieSource::NumberOf(ofMovie) != 0) delete static_cast<MovieSource*>(refCon);
  return kSuccess;
}

// A movie that cannot be exported is still a success with a false answer.
ComponentResult Validate(MovieExporter* exporter, Movie movie, Track track, Bool8* valid) {
  constexpr FourCC kHasNoDuration = 'noti';
  if (!valid) return kBadParameter;
  *valid = !HasCharacteristic(movie, track, kHasNoDuration) &&
           (exporter->kind->isSeen(movie, track) || IsHeard(movie, track));
  return kSuccess;
}

}  // namespace exporting
