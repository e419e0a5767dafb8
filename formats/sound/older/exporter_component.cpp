/*
 * Answers the calls that a host makes to the exporter component: the table of selectors at the end
 * leads each call to a function here. They share one piece of state, the sound description that
 * the client has chosen. It is set in SetSampleDescription alone, and the dialog and the stored
 * settings go through that call too. As long as it is null, the format follows from the tracks of
 * the movie.
 */
#include "export/sound/encoder_settings.h"
#include "formats/sound/older/movie_export.h"
#include "formats/sound/older/output_format.h"
#include "formats/sound/sound_dialog.h"
#include "formats/sound/source_writers.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "runtime/dispatch.h"
#include "support/exported.h"

// SpitSoundSoundMgr: the exporter of sound files for hosts with only the older sound services.
namespace soundfile::older {
namespace {

struct OlderExporter : Exporter {
  OwnedHandle chosen;  // a sound description, if the client has given one
  MovieExport movieExport;

  Status ExportMovie(const MovieRange& range, SoundOutput& output) {
    return movieExport.Write(*this, chosen.Get(), range, output);
  }
};

// The new exporter belongs to the component instance from here on.
ComponentResult Open(void*, Instance self) {
  return NewExporter<OlderExporter>(self) ? kSuccess : kOutOfMemory;
}

// It has no properties, though it says that it can be asked.
ComponentResult RefuseProperty(void*) { return kSelectorUnsupported; }

// The coding of a WAVE file follows from its sample size, which some formats say only by their
// name.
Status KeepSampleSizeAlone(SoundDescHandle description) {
  constexpr u32 kWidest = 32;
  StreamFormatRecord stream{};
  exporting::MemoryWatch watch;
  watch(HostSoundDescriptionGetProperty(description, 'sdes', 'asbd', sizeof stream, &stream,
                                        nullptr));
  SoundFormatDesc& sound = *static_cast<SoundFormatDesc*>(*description);
  // For example, 'in24' may state a sample size of 16, but its stream has 24 bits, and 24 is kept.
  // Floats of 64 bits are cut to 32. If the host tells no depth, the stated size stays.
  if (stream.bitsPerChannel != 0)
    sound.sampleSize = static_cast<i16>(std::min(stream.bitsPerChannel, kWidest));
  // With no format left, only the size decides the coding.
  sound.format = 0;
  return watch.Failure();
}

ComponentResult SetSampleDescription(OlderExporter* exporter, SoundDescHandle description,
                                     FourCC mediaType) {
  if (mediaType != 'soun') return kUnsupportedType;
  // Checked before anything is changed, so that a refused description leaves the former choice in
  // force.
  if (description && HandleBytes(description).size() < sizeof(SoundFormatDesc))
    return kBadParameter;
  // A stream that is still open was made for the old choice, and the next piece must not go on
  // with it.
  exporter->movieExport.Forget();
  exporter->chosen.Reset();
  // A null description is how a client takes its choice back.
  if (!description) return kSuccess;
  Status status = kSuccess;
  // The client keeps its own handle, so a copy is made. If that fails, nothing is chosen any more
  // and the status tells why.
  exporter->chosen.Reset(HostHandleDuplicateChecked(description, &status));
  if (exporter->chosen && exporter->fileType == kWave)
    status = KeepSampleSizeAlone(exporter->chosen.Get());
  return status ? status : exporting::CompleteCodecSettings(exporter->chosen.Get());
}

// The dialog begins with what an export would write now, if there is anything to write.
ComponentResult AskUser(OlderExporter& exporter, Movie movie, Track track) {
  exporting::Tracks tracks;
  CodecParameters sound;
  if (const Status status = FindTracks(movie, track, tracks)) return status;
  if (const Status status = ChooseFormat(exporter.fileType, exporter.chosen.Get(), tracks, sound))
    return status;
  // With neither a choice nor a track, the format found above rests on nothing, and the dialog
  // gets null instead.
  const bool isKnown = exporter.chosen || !tracks.empty();
  OwnedHandle description;
  if (const Status status = AskForSound(exporter.fileType, isKnown ? &sound : nullptr, description))
    return status;
  // Goes through the component's own call, so that the answer is checked and stored like a
  // client's description.
  return CallMovieExporterSetSampleDescription(exporter.self, description.Get(), 'soun');
}

ComponentResult WriteFromSource(OlderExporter* exporter, Handle dataRef, FourCC refType) {
  CodecParameters sound;
  // Without a choice the parameters stay as they were constructed, and the converter is left to
  // fill them.
  if (exporter->chosen)
    if (const Status status = ReadParameters(exporter->chosen.Get(), sound)) return status;
  return WriteViaSoundConverter(*exporter, std::move(sound), {dataRef, refType});
}

ComponentResult Validate(OlderExporter*, Movie movie, Track track, Bool8* valid) {
  if (!valid) return kBadParameter;
  *valid = 0;
  // A movie without length is a valid question with the answer no, and not an error.
  if (HostMovieGetDuration(movie) == 0) return kSuccess;
  exporting::Tracks tracks;
  const Status status = FindTracks(movie, track, tracks);
  *valid = !tracks.empty();
  return status;
}

// One that neither reads nor writes the user's preferences.
Status OpenSettings(OwnedInstance& settings) {
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'soun', settings.Out()))
    return status;
  const u32 noPreferences = 0;
  return static_cast<Status>(CallStdCompressionSetInfo(settings.Get(), 'pref', &noPreferences));
}

ComponentResult GetSettings(OlderExporter* exporter, AtomContainer* atoms) {
  if (!atoms) return kBadParameter;
  *atoms = nullptr;
  OwnedInstance settings;
  if (const Status status = OpenSettings(settings)) return status;
  // If nothing is chosen, the atoms hold the defaults of the settings component.
  if (exporter->chosen) {
    CodecParameters sound;
    // No tracks are passed, so what is stored depends on the choice and not on a movie.
    if (const Status status = ChooseFormat(exporter->fileType, exporter->chosen.Get(), {}, sound))
      return status;
    // The settings know wide samples by their names alone.
    if (sound.format == 'raw ' && sound.sampleSize > 16) {
      // Raw sound of 24 bits becomes 'in24' and of 32 bits 'in32', both with a stated size of 16.
      sound.format = sound.sampleSize > 24 ? 'in32' : 'in24';
      sound.sampleSize = 16;
    }
    if (const Status status = GiveToSettings(sound, settings.Get())) return status;
  }
  OwnedHandle made;
  const ComponentResult result = CallStdCompressionGetSettingsAtoms(settings.Get(), made.Out());
  // The caller owns the atoms from here on. After a failure its pointer stays null.
  if (result == kSuccess) *atoms = made.Take();
  return result;
}

ComponentResult SetSettings(OlderExporter* exporter, AtomContainer atoms) {
  if (!atoms) return kBadParameter;
  OwnedInstance settings;
  if (const Status status = OpenSettings(settings)) return status;
  if (const ComponentResult result = CallStdCompressionSetSettingsAtoms(settings.Get(), atoms))
    return result;
  OwnedHandle description;
  if (const Status status = DescribeSettings(settings.Get(), description)) return status;
  // Takes the same way as a client's description, so that restored settings also end a running
  // series of pieces.
  return CallMovieExporterSetSampleDescription(exporter->self, description.Get(), 'soun');
}

using Selectors =
    ExporterSelectors<OlderExporter, On<-13, RefuseProperty>, On<-12, RefuseProperty>,
                      On<-11, RefuseProperty>, On<-1, Open>, On<133, SetSampleDescription>,
                      On<134, exporting::DoUserDialog<OlderExporter, AskUser>>,
                      On<137, WriteFromSource>, On<139, Validate>, On<140, GetSettings>,
                      On<141, SetSettings>>;

}  // namespace
}  // namespace soundfile::older

// The entry point by which the host reaches the component, with the exporter as its storage.
EXPORTED ComponentResult SpitSoundSoundMgrComponentDispatch(ComponentParamBlock* block,
                                                            void* storage) {
  return Dispatch<soundfile::older::Selectors>(block, storage);
}
