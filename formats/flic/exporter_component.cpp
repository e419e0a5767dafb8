/*
 * Connects the selectors of an exporter component to the code that writes an FLC animation.
 * ToDataRef gathers the video source of a movie and has it written, while FromDataSources chooses
 * one video source, settles size and frame rate, and hands them to Export. The settings live in
 * the component's record, where the dialog or an atom container changes them, and an export works
 * on a copy.
 */
#include "formats/exporter_properties.h"
#include "formats/flic/exporter_dialog.h"
#include "formats/flic/flic_export.h"
#include "formats/movie_sources.h"
#include "formats/output_file.h"
#include "runtime/dispatch.h"
#include "support/exported.h"

// SpitFLC: writes the video of a movie as an FLC animation.
namespace flic {
namespace {

using namespace formats;

struct FlicExporter : Exporter {
  ExportSettings settings;
};

ComponentResult ToDataRef(FlicExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                          Track track, i32 start, i32 duration) {
  // The sources must last until Write has returned, so they are a local of this call. If the video
  // cannot be added, the call ends before Write.
  MovieSources sources(*exporter, movie, track, start, duration);
  if (const Status status = sources.Add('vide')) return status;
  return sources.Write(dataRef, refType);
}

ComponentResult FromDataSources(FlicExporter* exporter, Handle dataRef, FourCC refType) {
  if (!dataRef || refType == 0) return kBadParameter;
  const std::optional<DataSource> video = exporter->sources.Choose(exporter->exportedMovie).video;
  // Having no video source is not an error: the result is an 'FLI ' file with nothing in it.
  if (!video) return OutputFile().Create({dataRef, refType}, 'FLI ');

  exporting::Questions questions = QuestionsTo(*video);
  const OutputSize size = OutputSize::AskedOf(questions);
  // The copy keeps a rate found for this source out of the record, so that the next export works
  // out its own.
  ExportSettings settings = exporter->settings;
  settings.frameRate = FrameRateFor(settings.frameRate, exporter->exportedMovie, questions);
  // Size and rate both put their questions through the same object, so one check after the two
  // catches a failure in either.
  if (const Status status = questions.Failure()) return status;
  if (settings.frameRate == 0) settings.frameRate = kUsualFrameRate;
  return Export(*exporter, settings, *video, size, {dataRef, refType});
}

Status AskUser(FlicExporter& exporter, Movie, Track) {
  if (exporter.settings.frameRate == kRateNotSet) exporter.settings.frameRate = kUsualFrameRate;
  return RunExportDialog(exporter.self, exporter.settings);
}

ComponentResult GetSettings(FlicExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  // The new container belongs to made until Take, so each early return frees it and leaves the
  // caller with null.
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  settings::AtomGroupWriter group(made.Get(), 'colr');
  group.AddBig('ctid', u32{exporter->settings.colours});
  if (group.Result() != kSuccess) return group.Result();
  if (const Status status = AddFrameRate(made.Get(), exporter->settings.frameRate)) return status;
  *container = made.Take();
  return kSuccess;
}

ComponentResult SetSettings(FlicExporter* exporter, AtomContainer container) {
  if (!container) return kBadParameter;
  // Starting from the present settings lets an atom that is absent keep its value. The record is
  // written only at the end, so a refused container changes nothing.
  u32 colours = exporter->settings.colours;
  Fixed rate = exporter->settings.frameRate;
  if (const Status status = ReadNumberIfThere(container, {'colr', 'ctid'}, colours)) return status;
  if (const Status status = ReadFrameRate(container, rate)) return status;
  // The check comes before the cast, so that the enum holds nothing outside kOptimal to kStandard.
  // A 'ctid' of 4, for example, is refused.
  if (colours < ExportSettings::kOptimal || colours > ExportSettings::kStandard)
    return kBadParameter;
  exporter->settings = {static_cast<ExportSettings::Colours>(colours), rate};
  return kSuccess;
}

using Selectors = SelectorTable<
    On<-1, OpenExporter<FlicExporter>>, On<-2, CloseExporter<FlicExporter>>, CanDo,
    Version<0x0003001E>, On<-11, GetSizePropertyInfo>, On<-12, GetSizeProperty<>>,
    On<-13, SetSizeProperty>, On<129, exporting::ExportToFile<Exporter>>,
    On<132, exporting::SetProgressProc<Exporter>>,
    On<134, exporting::DoUserDialog<FlicExporter, AskUser>>, On<136, ToDataRef>,
    On<137, FromDataSources>, On<138, AddDataSource<Exporter>>, On<139, ValidatePictures>,
    On<140, GetSettings>, On<141, SetSettings>, On<142, exporting::AnswerCode<'flc '>>,
    On<143, exporting::GetTypeName<Exporter, exporting::FileType::kFlic>>,
    On<144, exporting::AnswerCode<0>>, On<256, NewDataProcs>, On<257, DisposeDataProcs>>;

}  // namespace
}  // namespace flic

EXPORTED ComponentResult SpitFLCComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<flic::Selectors>(block, storage);
}
