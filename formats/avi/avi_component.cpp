/*
 * Answers the calls of a component that exports movies as AVI, a table leading from each selector
 * number to its function. The export of a movie or track draws sources from it for the kinds that
 * the settings switch on, finds a frame rate from its pictures and then writes the file. A client
 * that has added data sources of its own goes straight to the writing. Both ways share one
 * AviExporter, which holds the settings and, while a movie is exported, its rate.
 */
#include "export/track_search.h"
#include "formats/avi/avi_dialog.h"
#include "formats/avi/avi_export.h"
#include "formats/avi/movie_rate.h"
#include "formats/exporter_properties.h"
#include "formats/movie_sources.h"
#include "host/tracks.h"
#include "runtime/dispatch.h"
#include "support/exported.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

namespace avi {
namespace {

using namespace formats;
using exporting::AnswerCode;

// Whether the first picture of a range is also shown before it, or in a gap before its own time.
bool BeginsWithinPicture(Movie movie, Track track, i32 start) {
  const auto beginsLater = [](Track shown) { return HostTrackGetOffset(shown) > 0; };
  // Without a single track, one enabled video track that begins at 0 is enough to show a picture
  // at once, so all of them have to begin later.
  return start > 0 ||
         (track ? beginsLater(track)
                : std::ranges::all_of(exporting::EnabledTracksOfType(movie, 'vide'), beginsLater));
}

ComponentResult ExportMovie(AviExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration) {
  if (!movie && track) movie = HostTrackGetMovie(track);
  if (const Status status = ShareSettings(*exporter)) return status;
  MovieSources sources(*exporter, movie, track, start, duration);
  if (exporter->settings.exportsSound)
    if (const Status status = sources.AddIfPresent('soun')) return status;
  if (exporter->settings.exportsVideo)
    if (const Status status = sources.AddIfPresent('vide')) return status;
  // The rate holds for this movie alone. It goes back to 0 on every way out from here, failures
  // included, or the next export would inherit it.
  const ScopeExit forget([&] { exporter->movieRate = 0; });
  if (const DataSource* const video = sources.Find('vide'))
    if (const Status status =
            FindMovieRate(*video, BeginsWithinPicture(movie, track, start), exporter->movieRate))
      return status;
  return sources.Write(dataRef, refType);
}

ComponentResult ExportSources(AviExporter* exporter, Handle dataRef, FourCC refType) {
  return WriteAvi(*exporter, {dataRef, refType});
}

ComponentResult GetSettings(AviExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  OwnedHandle atoms;
  // On success the caller owns the atoms; on failure the container is set to null, so that no
  // stale one is left in it.
  const Status status = SettingsToAtoms(exporter->settings, atoms);
  *container = status == kSuccess ? atoms.Take() : nullptr;
  return status;
}

ComponentResult SetSettings(AviExporter* exporter, AtomContainer container) {
  return container ? SettingsFromAtoms(container, exporter->settings) : kBadParameter;
}

Status AskUser(AviExporter& exporter, Movie movie, Track track) {
  return RunExportDialog(exporter.self, movie, track, exporter.settings);
}

Status Measure(Exporter& exporter, FourCC id, i32& pixels) {
  // The cast holds because the table below opens nothing but an AviExporter.
  return MeasureOutput(static_cast<AviExporter&>(exporter).settings, exporter.sizeMovie, id,
                       pixels);
}

using Selectors =
    SelectorTable<On<-13, SetSizeProperty>, On<-12, GetSizeProperty<Measure>>,
                  On<-11, GetSizePropertyInfo>, Version<0x0003001E>, CanDo,
                  On<-2, CloseExporter<AviExporter>>, On<-1, OpenExporter<AviExporter>>,
                  On<129, exporting::ExportToFile<Exporter>>,
                  On<132, exporting::SetProgressProc<Exporter>>,
                  On<134, exporting::DoUserDialog<AviExporter, AskUser>>, On<136, ExportMovie>,
                  On<137, ExportSources>, On<138, AddDataSource<Exporter>>, On<139, Validate>,
                  On<140, GetSettings>, On<141, SetSettings>, On<142, AnswerCode<'avi '>>,
                  On<143, exporting::GetTypeName<Exporter, exporting::FileType::kAvi>>,
                  On<144, AnswerCode<0>>, On<256, NewDataProcs>, On<257, DisposeDataProcs>>;

}  // namespace

EXPORTED ComponentResult SpitAVIComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Selectors>(block, storage);
}

}  // namespace avi
