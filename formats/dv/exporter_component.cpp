/*
 * Answers the calls of a component that exports movies as DV. The dispatch entry hands each call
 * to the function listed for its number in the table. Open makes the instance's record, which
 * holds the settings and sources for later calls. Pictures and sound arrive either from a movie,
 * whose tracks ExportMovie turns into sources, or from a client that calls AddSource before
 * ExportSources.
 */
#include "formats/dv/exporter_dialog.h"
#include "formats/dv/exporter_properties.h"
#include "formats/movie_sources.h"
#include "formats/root_atoms.h"
#include "host/preferences.h"
#include "host/tracks.h"
#include "runtime/dispatch.h"
#include "settings/image_compressors.h"
#include "support/exported.h"
#include "support/scope_exit.h"

// SpitDVC: writes a movie as a DV stream.
namespace dv {
namespace {

using namespace formats;
using exporting::AnswerCode;

ComponentResult Open(void*, Instance self) {
  StreamExporter* const exporter = NewInstanceRecord<StreamExporter>(self);
  if (!exporter) return kOutOfMemory;
  exporter->soundThroughOlderConverter = NamedPreference("SpitDVUseSoundManager") != 0;
  return OpenChild(*exporter);
}

// Sound is optional, but a movie without pictures in the range ends here with the status of the
// second Add, before anything is written. A track given without its movie is enough, since the
// movie is looked up from it.
ComponentResult ExportMovie(StreamExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration) {
  if (!movie && track) movie = HostTrackGetMovie(track);
  MovieSources sources(*exporter, movie, track, start, duration);
  sources.SwitchOn('smss');  // the older movie exporter refuses: it has one form of sound only
  if (const Status status = sources.AddIfPresent('soun')) return status;
  if (const Status status = sources.Add('vide')) return status;
  return sources.Write(dataRef, refType);
}

ComponentResult ExportSources(StreamExporter* exporter, Handle dataRef, FourCC refType) {
  return WriteStream(*exporter, {dataRef, refType});
}

ComponentResult AddSource(StreamExporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                          DataPropertyProc property, DataFetchProc fetch, void* refCon) {
  DataSource source{kind, timeScale, property, fetch, refCon};
  // The road is fixed here, so a later change of the sequence setting does not move a source that
  // was already added.
  source.takesOlderRoad = kind == 'vide' && WantsSequences(*exporter);
  return exporter->sources.Add(source, trackId);
}

ComponentResult ValidateMovie(Exporter* exporter, Movie movie, Track track, Bool8* valid) {
  const ComponentResult result = ValidatePictures(exporter, movie, track, valid);
  // Lack of a compressor is no error: the result stays kSuccess and only the flag turns to 0, so
  // callers have to read both.
  if (result == kSuccess && !FindImageCompressor('dvc ', 0)) *valid = 0;
  return result;
}

Status AskUser(StreamExporter& exporter, Movie, Track) {
  return RunExportDialog(exporter.self, CanMakeProfessional50(), exporter.settings);
}

using Selectors = SelectorTable<
    On<-13, SetExportProperty>, On<-12, GetExportProperty>, On<-11, GetExportPropertyInfo>,
    Version<0x0003001E>, CanDo, On<-2, CloseExporter<StreamExporter>>, On<-1, Open>,
    On<129, exporting::ExportToFile<Exporter>>, On<132, exporting::SetProgressProc<Exporter>>,
    On<134, exporting::DoUserDialog<StreamExporter, AskUser>>, On<136, ExportMovie>,
    On<137, ExportSources>, On<138, AddSource>, On<139, ValidateMovie>,
    On<140, GetRootAtoms<StreamExporter>>, On<141, SetRootAtoms<StreamExporter>>,
    On<142, AnswerCode<'dv  '>>,
    On<143, exporting::GetTypeName<Exporter, exporting::FileType::kDv>>, On<144, AnswerCode<0>>,
    On<256, NewDataProcs>, On<257, DisposeDataProcs>>;

}  // namespace
}  // namespace dv

EXPORTED ComponentResult SpitDVCComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<dv::Selectors>(block, storage);
}
