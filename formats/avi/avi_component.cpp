#include "formats/avi/avi_dialog.h"
#include "formats/avi/avi_export.h"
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

// By how long its first pictures last; 0 unless that is between a hundredth of a second and ten.
Fixed FrameRateOf(Movie movie) {
  constexpr FourCC kFrameSteps = 'step';
  constexpr i64 kMostPictures = 10;
  i64 pictures = 0, sum = 0;
  i32 time = 0, duration = 0, last = 0;
  const auto findNext = [&] {
    HostMovieFindNextTime(movie, kNextPicture, 1, &kFrameSteps, time, kNormalRate, &time,
                          &duration);
    return time >= 0;
  };
  for (; findNext() && pictures < kMostPictures; ++pictures) sum += last = duration;
  // The movie's last picture stays until its sound has ended, which says nothing of the rate.
  if (time < 0 && pictures > 1) {
    sum -= last;
    --pictures;
  }
  const i64 scale = HostTimeScale(movie), average = pictures > 0 ? sum / pictures : 0;
  if (average == 0 || average < scale / 100 || average > scale * 10) return 0;
  return static_cast<Fixed>((scale << 16) / average);
}

ComponentResult ExportMovie(AviExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration) {
  if (!movie && track) movie = HostTrackGetMovie(track);
  MovieSources sources(*exporter, movie, track, start, duration);
  if (exporter->settings.exportsSound)
    if (const Status status = sources.AddIfPresent('soun')) return status;
  if (exporter->settings.exportsVideo)
    if (const Status status = sources.AddIfPresent('vide')) return status;
  exporter->movieRate = movie ? FrameRateOf(movie) : 0;
  const ScopeExit forget([&] { exporter->movieRate = 0; });
  return sources.Write(dataRef, refType);
}

ComponentResult ExportSources(AviExporter* exporter, Handle dataRef, FourCC refType) {
  return WriteAvi(*exporter, {dataRef, refType});
}

ComponentResult GetSettings(AviExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  OwnedHandle atoms;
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
