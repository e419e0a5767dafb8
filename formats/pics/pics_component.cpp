/*
 * Answers the calls that a host makes to an importer of PICS files. The selector table leads each
 * call to a function, which works on the Importer record that Open makes for the instance. The
 * setters put the client's wishes into Choices and partly at once into the compression component
 * that Open opens, the dialog and stored settings work on that same component, and FromFile hands
 * everything to Import.
 */
#include "export/exporter_selectors.h"
#include "formats/client_resources.h"
#include "formats/pics/pics_import.h"
#include "host/arithmetic.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "settings/records.h"
#include "support/exported.h"

// EatPICS: opens PICS animations as compressed video tracks.
namespace pics {
namespace {

struct Importer {
  Instance self;
  exporting::ProgressClient progress;
  Choices choices;
};

ComponentResult Open(void*, Instance self) {
  Importer* const importer = NewInstanceRecord<Importer>(self);
  if (!importer) return kOutOfMemory;
  return HostComponentOpenDefaultOut('scdi', 'imag', importer->choices.compression.Out());
}
ComponentResult Close(Importer* importer, Instance) { return FreeInstanceRecord(importer); }

ComponentResult FromFile(Importer* importer, const FileSpec* file, Movie movie, Track target,
                         Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                         u32* resultFlags) {
  // Has to outlast Import, which loads the pictures one by one from the file opened here.
  formats::ClientResources resources;
  formats::ImportOutcome outcome;
  Status status = resources.OpenToRead(file);
  if (status == kSuccess)
    status = Import(importer->choices, {movie, target, time, flags}, importer->progress, outcome);
  // Told after a failure too: Import fills the outcome only when it succeeds, so the client then
  // gets the values of a fresh one.
  outcome.Tell(usedTrack, addedDuration, resultFlags);
  return status;
}

ComponentResult SetSampleDuration(Importer* importer, i32 duration, i32 timeScale) {
  // A duration of 100 in a scale of 600 gives 6.0 frames a second. A scale of 0 gives the rate 0,
  // which Choices::Complete takes for no wish at all.
  importer->choices.frameRate = HostFixedDivide(timeScale, duration);
  return importer->choices.ApplyFrameRate();
}

ComponentResult SetSampleDescription(Importer* importer, Handle description, FourCC mediaType) {
  if (mediaType != 'vide') return kUnsupportedType;
  // The fields are read further down, so a handle too short to hold them is turned away before it
  // is kept.
  if (description && HandleBytes(description).size() < sizeof(ImageFormatDesc))
    return kBadParameter;
  Choices& choices = importer->choices;
  if (const Status status = formats::KeepCopy(description, choices.description)) return status;
  if (!description) return kSuccess;
  // Whole pixels become 16.16 fixed point: 48 is kept as 0x300000. This replaces what
  // SetDimensions has set, and the other way round.
  choices.width = DescriptionOf(description).width << 16;
  choices.height = DescriptionOf(description).height << 16;
  return choices.ApplyDescription();
}

ComponentResult SetMediaDataRef(Importer* importer, Handle alias) {
  return formats::KeepCopy(alias, importer->choices.mediaFile);
}

ComponentResult SetDimensions(Importer* importer, Fixed width, Fixed height) {
  // AddTrack uses these only if both are nonzero, and otherwise the size of the stage.
  importer->choices.width = width;
  importer->choices.height = height;
  return kSuccess;
}

ComponentResult DoUserDialog(Importer* importer, const FileSpec* file, Handle, Bool8* cancelled) {
  if (!cancelled) return kBadParameter;
  *cancelled = true;
  // Stays open until the dialog is done, as the dialog shows a picture out of this file.
  formats::ClientResources resources;
  if (file)
    if (const Status status = resources.OpenToRead(file)) return status;
  const ComponentResult result = AskForCompression(importer->choices, file != nullptr);
  *cancelled = result != kSuccess;
  return result;
}

ComponentResult GetSettings(Importer* importer, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  const Instance compression = importer->choices.compression.Get();
  // Settings that were used are stored as they are. They have a data rate, which no single choice
  // of a client brings.
  if (CallStdCompressionGetInfo(compression, 'drat', nullptr) == kInformationUnsupported)
    if (const Status status = importer->choices.Complete(nullptr)) return status;
  // Read, extended and written back, so that the other preferences keep their values.
  u32 flags = 0;
  CallStdCompressionGetInfo(compression, 'pref', &flags);
  flags |= settings::kPrefSequence;
  CallStdCompressionSetInfo(compression, 'pref', &flags);
  return CallStdCompressionGetSettingsAtoms(compression, container);
}

ComponentResult SetSettings(Importer* importer, AtomContainer container) {
  if (!container) return kBadParameter;
  const ComponentResult result =
      CallStdCompressionSetSettingsAtoms(importer->choices.compression.Get(), container);
  // From now on Complete leaves the settings alone; otherwise the next import would put the
  // defaults in place of the container's.
  if (result == kSuccess) importer->choices.compressionChosen = true;
  return result;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<formats::kImporterVersion>,
                  On<2, FromFile>, On<3, SetSampleDuration>, On<4, SetSampleDescription>,
                  On<5, SetMediaDataRef>, On<6, SetDimensions>,
                  On<8, exporting::SetProgressProc<Importer>>, On<11, DoUserDialog>,
                  On<20, GetSettings>, On<21, SetSettings>>;

}  // namespace
}  // namespace pics

EXPORTED ComponentResult EatPICSComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<pics::Selectors>(block, storage);
}
