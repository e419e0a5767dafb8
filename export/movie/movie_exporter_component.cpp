/*
 * Connects the two movie exporter components to the functions that serve their selectors. The
 * tables of both share a common set of rows; they differ in how an instance is opened, and only
 * the newer one offers the settings dictionary. Opening makes the MovieExporter record that later
 * calls work on, and closing gives it back. Sources and the movie property callback are stored in
 * that record by their own selectors, so a client sets them before it asks for the export.
 */
#include <cstdio>

#include "export/exporter_selectors.h"
#include "export/movie/data_procs.h"
#include "export/movie/dialog/movie_dialog.h"
#include "export/movie/dictionary/settings_dictionary.h"
#include "export/movie/movie_writer.h"
#include "export/movie/properties.h"
#include "export/movie/settings_atoms.h"
#include "export/movie/whole_movie.h"
#include "export/sources/movie_source.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

namespace exporting {
namespace {

// Gives 0 when the host wants no override. A failed opening prints a line but does not keep the
// exporter itself from opening.
Instance OpenOverride() {
  if (!HostWantsOverride()) return 0;
  Instance other = 0;
  if (HostComponentOpenDefaultOut('spt1', 'MooV', &other) != kSuccess)
    std::fputs("Lumetra: could not override Sound Movie Exporter\n", stdout);
  return other;
}

// The result is kept in the record, where 0 makes Flatten leave the work to the host.
Component FindHintExporter() {
  const ComponentSpec hintExporters{'spit', 'MooV', 'hint', 0, 0};
  return HostComponentNextMatch(0, &hintExporters);
}

ComponentResult Open(void*, Instance self) {
  MovieExporter* const exporter = NewInstanceRecord<MovieExporter>(self);
  if (!exporter) return kOutOfMemory;
  exporter->override = OpenOverride();
  exporter->hintExporter = FindHintExporter();
  return kSuccess;
}

// Sets no override, which fits its entry point: that one dispatches without looking for any.
ComponentResult OpenOlder(void*, Instance self) {
  MovieExporter* const exporter = NewInstanceRecord<MovieExporter>(self);
  if (!exporter) return kOutOfMemory;
  exporter->kind = &kOlderMovieExporterKind;
  exporter->switches.throughSoundExporter = exporter->switches.olderSoundConverter = true;
  exporter->hintExporter = FindHintExporter();
  return kSuccess;
}

ComponentResult Close(MovieExporter* exporter, Instance) {
  // The record may be null here. Otherwise the override has to be closed first, as its instance is
  // stored in the record that is freed next.
  if (exporter) HostComponentCloseInstance(exporter->override);
  return FreeInstanceRecord(exporter);
}

ComponentResult ExportFromSources(MovieExporter* exporter, Handle dataRef, FourCC refType) {
  // Sources that their client has released since adding them must leave the list before WriteMovie
  // goes through it.
  std::erase_if(exporter->sources, WasReleased);
  // The header goes in front only if the setting and the switch both ask for it.
  return WriteMovie(*exporter, {dataRef, refType},
                    exporter->settings.fastStart && exporter->switches.flattensFromSources);
}

ComponentResult SetMoviePropertyProc(MovieExporter* exporter, DataPropertyProc property,
                                     void* refCon) {
  // NewMovie later asks this callback for 'tmsc', with the refCon stored beside it, so the two are
  // replaced together.
  exporter->movieProperty = property;
  exporter->moviePropertyRefCon = refCon;
  return kSuccess;
}

// clang-format off
template <class... Own>
using SelectorsWith = SelectorTable<
    On<-13, SetProperty>, On<-12, GetProperty>, On<-11, GetPropertyInfo>,
    Version<0x00030024>, CanDo, On<-2, Close>,
    On<129, ExportToFile<MovieExporter>>, On<132, SetProgressProc<MovieExporter>>,
    On<134, DoUserDialog<MovieExporter, RunExportDialog>>,
    On<136, ExportMovie>, On<137, ExportFromSources>, On<138, AddDataSource>, On<139, Validate>,
    On<140, GetSettingsAtoms>, On<141, SetSettingsAtoms>,
    On<142, AnswerCode<'mov '>>, On<143, GetTypeName<MovieExporter, FileType::kMovie>>,
    On<144, AnswerCode<0>>, On<145, SetMoviePropertyProc>,
    On<256, NewDataProcs>, On<257, DisposeDataProcs>,
    Own...>;
// clang-format on

using Selectors =
    SelectorsWith<On<-1, Open>, On<258, GetSettingsDictionary>, On<259, SetSettingsDictionary>>;
using OlderSelectors = SelectorsWith<On<-1, OpenOlder>>;

}  // namespace

EXPORTED ComponentResult SpitMovieComponentDispatch(ComponentParamBlock* block, void* storage) {
  // The member pointer tells the dispatcher where an instance keeps its override.
  return DispatchOverridable<Selectors, &MovieExporter::override>(block, storage);
}

EXPORTED ComponentResult SpitMovieSoundMgrComponentDispatch(ComponentParamBlock* block,
                                                            void* storage) {
  return Dispatch<OlderSelectors>(block, storage);
}

}  // namespace exporting
