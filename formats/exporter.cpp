/*
 * Opens the movie exporter component as a child and forwards validation and data source calls to
 * it. OpenChild has to succeed before Validate can reach the child, whereas the two data proc
 * functions answer kNoHandler when there is none.
 */
#include "formats/exporter.h"

#include "export/track_search.h"

namespace formats {

Status OpenChild(Exporter& exporter) {
  constexpr u32 kHandsOutSources = 0x88000;
  // Passing the constant as both flags and mask makes the match require its two bits, 0x80000 and
  // 0x8000, and ignore the other flags.
  const ComponentSpec child{'spit', 'MooV', 'brnl', kHandsOutSources, kHandsOutSources};
  return HostComponentOpenInstanceOut(HostComponentNextMatch(0, &child), exporter.child.Out());
}

ComponentResult Validate(Exporter* exporter, Movie movie, Track track, Bool8* valid) {
  return CallMovieExporterValidate(exporter->child.Get(), movie, track, valid);
}

ComponentResult ValidatePictures(Exporter* exporter, Movie movie, Track track, Bool8* valid) {
  // *valid is read only after the child has succeeded. The search for pictures can turn its yes
  // into a no, but not the reverse.
  if (const ComponentResult result = Validate(exporter, movie, track, valid)) return result;
  *valid = *valid && exporting::IsSeen(movie, track);
  return kSuccess;
}

ComponentResult NewDataProcs(Exporter* exporter, FourCC kind, i32* timeScale, Movie movie,
                             Track track, i32 start, i32 duration, DataPropertyProc* property,
                             DataFetchProc* fetch, void** refCon) {
  if (!exporter->child) return kNoHandler;
  return CallMovieExporterNewGetDataProc(exporter->child.Get(), kind, timeScale, movie, track,
                                         start, duration, property, fetch, refCon);
}

ComponentResult DisposeDataProcs(Exporter* exporter, DataPropertyProc property, DataFetchProc fetch,
                                 void* refCon) {
  // Removal comes before the check for a child, so the exporter's own list drops the source even
  // when the call answers kNoHandler.
  exporter->sources.Remove(property, fetch, refCon);
  if (!exporter->child) return kNoHandler;
  return CallMovieExporterDisposeGetDataProc(exporter->child.Get(), property, fetch, refCon);
}

}  // namespace formats
