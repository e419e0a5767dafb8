/*
 * Answers the calls made to the exporter component that writes video as numbered images. A movie
 * comes in through ToFile or ToDataRef, which wrap its video track as a data source;
 * FromDataSources exports from the sources the exporter holds and settles the frame rate. The
 * settings in the instance record steer the export and change through the dialog or through
 * SetSettings. They are stored as atoms, with the options of the graphics exporter beside the
 * sequence's own.
 */
#include "formats/exporter_properties.h"
#include "formats/image_sequence/sequence_dialog.h"
#include "formats/image_sequence/sequence_export.h"
#include "formats/movie_sources.h"
#include "runtime/dispatch.h"
#include "support/exported.h"

// SpitImageSequence: writes the video of a movie as numbered still images.
namespace image_sequence {
namespace {

using namespace formats;

constexpr FourCC kSpaceAtom = '" "?';

// Exporter is the base because Selectors hands the same record to shared methods, which take an
// Exporter, and to those here that need the settings.
struct SequenceExporter : Exporter {
  Settings settings;
};

// Goes back through the component's own instance, so files and data references take one path from
// there.
ComponentResult ToFile(Exporter* exporter, const FileSpec* file, Movie movie, Track track,
                       i32 start, i32 duration) {
  OwnedHandle dataRef;
  FourCC type = 0;
  if (const Status status = HostDataRefFromFileSpec(file, 0, dataRef.Out(), &type)) return status;
  return CallMovieExporterToDataRef(exporter->self, dataRef.Get(), type, movie, track, start,
                                    duration);
}

ComponentResult ToDataRef(SequenceExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                          Track track, i32 start, i32 duration) {
  MovieSources sources(*exporter, movie, track, start, duration);
  sources.SwitchOn('vcom');
  // Without a video track the export ends here, before anything is written.
  if (const Status status = sources.Add('vide')) return status;
  return sources.Write(dataRef, refType);
}

// Needs an alias, since the images are files, and at least one video source.
ComponentResult FromDataSources(SequenceExporter* exporter, Handle dataRef, FourCC refType) {
  const std::optional<DataSource> video = exporter->sources.Choose(exporter->exportedMovie).video;
  if (!dataRef || refType != 'alis' || !video) return kBadParameter;
  const bool isOfMovie = exporter->exportedMovie != nullptr;
  exporting::Questions questions = QuestionsTo(*video);
  const Fixed rate = FrameRateFor(exporter->settings.frameRate, isOfMovie, questions);
  // FrameRateFor returns just a rate, and a question that failed looks like a source without a
  // wish. The failure has to be asked for before the rate is used.
  if (const Status status = questions.Failure()) return status;
  return Export(exporter->settings, rate, *video, {dataRef, refType}, isOfMovie,
                exporter->progress);
}

// Without a graphics exporter installed no image could be written, so the answer is false, with
// kSuccess. The mask passes over components that have either of its two flags set.
ComponentResult ValidateImages(Exporter* exporter, Movie movie, Track track, Bool8* valid) {
  constexpr u32 kNotForUsers = 0x20000001;
  const ComponentSpec usable{'grex', 0, 0, 0, kNotForUsers};
  if (!valid) return kBadParameter;
  *valid = false;
  return HostComponentNextMatch(0, &usable) ? ValidatePictures(exporter, movie, track, valid)
                                            : kSuccess;
}

Status AskUser(SequenceExporter& exporter, Movie, Track) {
  // Zero counts as a chosen rate and kRateNotSet does not: from here on FrameRateFor returns 0
  // without asking a client's source for its wish.
  if (exporter.settings.frameRate == kRateNotSet) exporter.settings.frameRate = 0;
  return RunExportDialog(exporter.self, exporter.settings);
}

// Clients of this exporter know a dialog that cannot be made by -128 without `cancelled`.
ComponentResult DoUserDialog(SequenceExporter* exporter, Movie movie, Track track, i32 start,
                             i32 duration, Bool8* cancelled) {
  const ComponentResult result = exporting::DoUserDialog<SequenceExporter, AskUser>(
      exporter, movie, track, start, duration, cancelled);
  return result == kResourceMissing ? kCancelled : result;
}

Status AddSettings(const Settings& settings, AtomContainer container) {
  if (const Status status = AddFrameRate(container, settings.frameRate)) return status;
  if (const Status status = AddNumberAtom(container, 0, 'ftyp', settings.format)) return status;
  // These atoms go in at the top level, next to the sequence's own. That is why TakeImageSettings
  // strips them of the types in kOwnAtoms: otherwise a container could hold two of one type.
  if (settings.imageSettings)
    if (const Status status = HostAtomInsertContainer(container, 0, settings.imageSettings.Get()))
      return status;
  return AddNumberAtom<u8>(container, 0, kSpaceAtom, settings.spaceBeforeNumber);
}

// The caller gets a complete container or null. Until the last step `made` owns it, and Take then
// passes it on to the caller.
ComponentResult GetSettings(SequenceExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  OwnedHandle made;
  Status status = HostAtomContainerCreate(made.Out());
  if (status == kSuccess) status = AddSettings(exporter->settings, made.Get());
  if (status == kSuccess) *container = made.Take();
  return status;
}

// Has to name each type that AddSettings writes for itself. One left out would count as a foreign
// atom in HoldsOtherAtoms and would be stored among the image options.
constexpr FourCC kOwnAtoms[] = {'time', 'ftyp', kSpaceAtom};

bool HoldsOtherAtoms(AtomContainer container) {
  FourCC type = 0;
  i32 id = 0;
  // Atom 0 stands both for the top level and for "before the first child"; getting 0 back ends the
  // walk.
  for (Atom atom = 0; HostAtomNextChild(container, 0, atom, &atom) == kSuccess && atom;)
    if (HostAtomGetTypeAndId(container, atom, &type, &id) == kSuccess &&
        !std::ranges::count(kOwnAtoms, type))
      return true;
  return false;
}

// Keeps what the graphics exporter makes of a container, without atoms that are the sequence's own.
ComponentResult TakeImageSettings(AtomContainer container, AtomContainer before,
                                  Settings& settings) {
  OwnedInstance images;
  OwnedHandle taken;
  if (const Status status = OpenGraphicsExporter(settings.format, before, images)) return status;
  if (const ComponentResult result = CallGraphicsExporterSetSettings(images.Get(), container))
    return result;
  if (const ComponentResult result = CallGraphicsExporterGetSettings(images.Get(), taken.Out()))
    return result;
  for (const FourCC type : kOwnAtoms)
    if (const Atom own = HostAtomNthChildOfType(taken.Get(), 0, type, 1))
      if (const Status status = HostAtomRemove(taken.Get(), own)) return status;
  // Replaced last, so a failure in any step above leaves the former options as they were.
  settings.imageSettings = std::move(taken);
  return kSuccess;
}

// 'vide' holds the options of images. Another maker's may lie in any atom, and so may settings that
// are for somebody else: then the graphics exporter keeps what it has, and may refuse them.
ComponentResult ReadImageSettings(AtomContainer container, Settings& settings) {
  // With 'vide' the options start afresh, without the former ones, and a refusal is passed on to
  // the caller.
  if (HostAtomNthChildOfType(container, 0, 'vide', 1))
    return TakeImageSettings(container, nullptr, settings);
  if (!HoldsOtherAtoms(container)) return kSuccess;
  const ComponentResult result =
      TakeImageSettings(container, settings.imageSettings.Get(), settings);
  // A refusal leaves imageSettings untouched, so it can be passed over here; lack of memory says
  // nothing about the container and is reported.
  return result == kOutOfMemory ? result : kSuccess;
}

// All changes are made to a copy that replaces the settings at the end, so an error halfway
// changes nothing. A number whose atom is missing keeps its present value: a container with just
// 'ftyp' leaves the frame rate and the space alone.
ComponentResult SetSettings(SequenceExporter* exporter, AtomContainer container) {
  if (!container) return kBadParameter;
  Settings settings = CopyOf(exporter->settings);
  if (const Status status = ReadFrameRate(container, settings.frameRate)) return status;
  FourCC format = settings.format;
  if (const Status status = ReadNumberIfThere(container, {'ftyp'}, format)) return status;
  // Has to come before the image options are read, because the graphics exporter that reads them
  // is opened for settings.format.
  settings.ChooseFormat(format);
  if (const ComponentResult result = ReadImageSettings(container, settings)) return result;
  u8 space = settings.spaceBeforeNumber;
  if (const Status status = ReadNumberIfThere(container, {kSpaceAtom}, space)) return status;
  settings.spaceBeforeNumber = space != 0;
  exporter->settings = std::move(settings);
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, OpenExporter<SequenceExporter>>, On<-2, CloseExporter<SequenceExporter>>,
                  CanDo, Version<0x00030020>, On<-11, GetSizePropertyInfo>,
                  On<-12, GetSizeProperty<>>, On<-13, SetSizeProperty>, On<129, ToFile>,
                  On<132, exporting::SetProgressProc<Exporter>>, On<134, DoUserDialog>,
                  On<136, ToDataRef>, On<137, FromDataSources>, On<138, AddDataSource<Exporter>>,
                  On<139, ValidateImages>, On<140, GetSettings>, On<141, SetSettings>,
                  On<144, exporting::AnswerCode<0>>, On<256, NewDataProcs>,
                  On<257, DisposeDataProcs>>;

}  // namespace
}  // namespace image_sequence

EXPORTED ComponentResult SpitImageSequenceComponentDispatch(ComponentParamBlock* block,
                                                            void* storage) {
  return Dispatch<image_sequence::Selectors>(block, storage);
}
