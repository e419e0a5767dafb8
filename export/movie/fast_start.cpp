/*
 * Turns a movie file that is already complete into one at the destination, in the save style of
 * the settings. Flatten opens the written file as a movie, then has either the host or a hint
 * exporter write it out, and both report to the same ExportProgress. The status they return
 * decides whether the progress is completed or the destination is cleaned up.
 */
#include "export/movie/fast_start.h"

#include "export/movie/hint_exporter.h"
#include "host/owned_movie.h"

namespace exporting {
namespace {

Status FlattenByHost(const MovieExporter& exporter, Movie movie, DataRef destination,
                     ExportProgress& progress) {
  constexpr u32 kHeaderBeforeOwnData = 0x41, kCompressedHeader = 0x20;
  constexpr i16 kCurrentScript = -1;
  if (progress.Wanted()) HostMovieSetProgressCallback(movie, ExportProgress::Flattened, &progress);
  const u32 flags =
      kHeaderBeforeOwnData |
      (exporter.settings.saveStyle == SaveStyle::kCompressedHeader ? kCompressedHeader : 0);
  const OwnedMovie flat(HostMovieFlattenToDataRef(movie, flags, destination.handle,
                                                  destination.type, 'VWER', kCurrentScript,
                                                  exporter.kind->flattenCreateFlags));
  // The flattened movie itself is not needed, only the outcome. The error is read before that
  // movie is disposed of at the end of the scope.
  return HostMovieError();
}

Status FlattenWithHints(const MovieExporter& exporter, Movie movie, DataRef destination,
                        ExportProgress& progress) {
  OwnedInstance hinter;
  if (const Status status =
          OpenHintExporter(exporter.hintExporter, exporter.settings.hints.Get(), hinter))
    return status;
  if (progress.Wanted())
    CallMovieExporterSetProgressProc(hinter.Get(), ExportProgress::Flattened, &progress);
  // No track and a range from 0 to the movie's duration ask for the whole movie.
  return CallMovieExporterToDataRef(hinter.Get(), destination.handle, destination.type, movie,
                                    nullptr, 0, HostMovieGetDuration(movie));
}

}  // namespace

Status Flatten(const MovieExporter& exporter, DataRef written, DataRef destination,
               ExportProgress& progress) {
  Movie opened = nullptr;
  if (const Status status = HostMovieFromDataRef(&opened, 0, nullptr, written.handle, written.type))
    return status;
  const OwnedMovie movie(opened);

  // Must be taken before anything is written. If the destination held 500 bytes and still does
  // after a failure, it is kept; if it now has 200, it is deleted.
  const std::optional<i64> oldSize = StoredSize(destination);
  const SaveStyle style = exporter.settings.saveStyle;
  // The hinted style falls back to the host's flattening when no hint exporter was found.
  const Status status = style == SaveStyle::kHinted && exporter.hintExporter != 0
                            ? FlattenWithHints(exporter, movie.get(), destination, progress)
                            : FlattenByHost(exporter, movie.get(), destination, progress);
  if (status == kSuccess)
    progress.FlatteningDone();
  else if (StoredSize(destination) != oldSize)  // an old file that was not reached stays
    HostDataRefDeleteStorage(destination.handle, destination.type);
  return status;
}

}  // namespace exporting
