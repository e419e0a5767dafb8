/*
 * Answers the selectors of the 'spit' sound exporter, with one SoundExporter as the state of an
 * instance. Descriptions, atoms, the dialog and properties fill its choice and records; movies are
 * then written through movieExport and data sources through WriteFromSource. movieExport may keep
 * a reader that was made from those settings, so the functions that change them also call its
 * Forget.
 */
#include "export/track_search.h"
#include "formats/exporter_properties.h"
#include "formats/sound/movie_export.h"
#include "formats/sound/source_writers.h"
#include "host/handle_bytes.h"
#include "host/media.h"
#include "runtime/dispatch.h"
#include "support/exported.h"

namespace soundfile {
namespace {

struct SoundExporter : Exporter {
  // Stays 0 unless Open finds that the host wants an override; owned by this object and closed
  // with it.
  Instance override = 0;
  OutputChoice choice;
  Movie settingsMovie = nullptr;  // 'lmmv' and 'ottr': the sound of which the settings speak
  Track settingsTrack = nullptr;
  exporting::ExportRecords records;
  // Declared behind the records so that it is destroyed before them, as its reader may point into
  // one.
  MovieExport movieExport;

  ~SoundExporter() { HostComponentCloseInstance(override); }

  Status ExportMovie(const MovieRange& range, SoundOutput& output) {
    return movieExport.Write(*this, range, choice, records, output);
  }
};

ComponentResult Open(void*, Instance self) {
  SoundExporter* const exporter = NewExporter<SoundExporter>(self);
  if (!exporter) return kOutOfMemory;
  exporter->choice.SetFileType(exporter->fileType);
  if (!exporting::HostWantsOverride()) return kSuccess;
  // The override serves the same file type, and a failure to open it becomes the result of Open.
  return HostComponentOpenDefaultOut('spt1', exporter->fileType, &exporter->override);
}

// A row gives class, id, type, size and access. GetProperty and SetProperty choose the value by
// its id, so a new row needs a branch in both.
constexpr Property kProperties[] = {
    {'spit', 'regm', 'opaq', sizeof(MovieExportRecord), Property::kReadWrite},
    {'spit', 'regt', 'opaq', sizeof(TrackExportRecord), Property::kReadWrite},
    {'spit', 'lmmv', 'moov', sizeof(Movie), Property::kReadWrite},
    {'spit', 'hrau', 'bool', sizeof(Bool8), Property::kReadWrite},
    {'spit', 'ottr', 'trak', sizeof(Track), Property::kReadWrite},
};

ComponentResult GetPropertyInfo(SoundExporter*, FourCC propertyClass, FourCC id, FourCC* type,
                                u32* size, u32* flags) {
  const Property* const row = FindProperty(kProperties, propertyClass, id);
  if (row) DescribeProperty(*row, type, size, flags);
  return row ? kSuccess : kPropertyUnknown;
}

ComponentResult GetProperty(SoundExporter* exporter, FourCC propertyClass, FourCC id, u32 room,
                            void* value, u32* sizeUsed) {
  const Property* const row = FindProperty(kProperties, propertyClass, id);
  // For an unknown property the row is null and has to be turned away here, since its size is read
  // below.
  if (const Status status = formats::CheckGetting(row, room, value, kBadParameter)) return status;
  if (id == 'regt') {
    // The buffer is input first: the caller puts the track at its beginning and gets the whole
    // record of that track back in the same place.
    TrackExportRecord record{LoadPropertyValue<Track>(value), {}};
    if (const Status status = exporter->records.GetOfTrack(record)) return status;
    StorePropertyValue(value, record);
  }
  if (id == 'regm') StorePropertyValue(value, exporter->records.OfMovie());
  if (id == 'lmmv') StorePropertyValue(value, exporter->settingsMovie);
  if (id == 'ottr') StorePropertyValue(value, exporter->settingsTrack);
  if (id == 'hrau') StorePropertyValue(value, exporter->choice.usesAudioSettings);
  if (sizeUsed) *sizeUsed = row->size;
  return kSuccess;
}

ComponentResult SetProperty(SoundExporter* exporter, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  const Property* const row = FindProperty(kProperties, propertyClass, id);
  // A value longer than its property is cut to the size of the row, while a shorter one keeps its
  // size and fails the check: one byte for 'ottr' gives kBadValueSize.
  if (const Status status = formats::CheckSetting(row, row ? std::min(size, row->size) : 0, value))
    return status;
  // The movie and the track matter to the next GetSettings or SetSettings and replace no record,
  // so movieExport keeps what it has.
  if (id == 'lmmv') {
    exporter->settingsMovie = LoadPropertyValue<Movie>(value);
  } else if (id == 'ottr') {
    exporter->settingsTrack = LoadPropertyValue<Track>(value);
  } else {
    exporter->movieExport.Forget();  // its reader may point into a record that is replaced
    if (id == 'regt')
      return exporter->records.SetOfTrack(LoadPropertyValue<TrackExportRecord>(value));
    if (id == 'regm') exporter->records.SetOfMovie(LoadPropertyValue<MovieExportRecord>(value));
    if (id == 'hrau') exporter->choice.usesAudioSettings = LoadPropertyValue<Bool8>(value);
  }
  return kSuccess;
}

ComponentResult SetSampleDescription(SoundExporter* exporter, SoundDescHandle description,
                                     FourCC mediaType) {
  if (mediaType != 'soun') return kUnsupportedType;
  // A null or empty handle succeeds and leaves the earlier choice in force, but only after the
  // media type has been accepted.
  if (HandleBytes(description).empty()) return kSuccess;
  exporter->movieExport.Forget();
  return exporter->choice.SetDescription(description);
}

Status AskUser(SoundExporter& exporter, Movie movie, Track track) {
  const Status status = exporter.choice.AskUser(movie, track);
  // A cancelled or failed dialog leaves movieExport as it was.
  if (status == kSuccess) exporter.movieExport.Forget();
  return status;
}

// Takes one of two ways to the output, by whether audio settings are on. Without a choice, the
// first gets an empty StreamSound beside the codec settings and the second gets default
// parameters.
ComponentResult WriteFromSource(SoundExporter* exporter, Handle dataRef, FourCC refType) {
  const std::optional<exporting::StreamSound>& chosen = exporter->choice.Chosen();
  if (exporter->choice.usesAudioSettings) {
    OwnedKW<KWObject> codecSettings;
    if (const Status status = exporter->choice.GetCodecSettings(codecSettings)) return status;
    return WriteViaAudioConverters(*exporter, chosen.value_or(exporting::StreamSound{}),
                                   codecSettings.get(), {dataRef, refType});
  }
  CodecParameters parameters;
  if (chosen)
    if (const Status status = ParametersOfStream(*chosen, parameters)) return status;
  return WriteViaSoundConverter(*exporter, std::move(parameters), {dataRef, refType});
}

// Answers in valid, which is 0 from the start, so that the early returns with kSuccess mean no.
// Without a track, it is enough that the movie has some sound; a given track must be a sound track
// whose first description can be read.
ComponentResult Validate(SoundExporter*, Movie movie, Track track, Bool8* valid) {
  if (!valid) return kBadParameter;
  *valid = 0;
  if (HostMovieGetDuration(movie) == 0) return kSuccess;
  if (!track) {
    *valid = exporting::HasCharacteristic(movie, nullptr, 'soun');
    return kSuccess;
  }
  if (exporting::MediaTypeOf(track) != 'soun') return kSuccess;
  const OwnedHandle description = NewHandle({});
  HostMediaGetSampleDescription(HostTrackMedia(track), 1, description.Get());
  // Reads the outcome of the call just before it, so no other movie call may come between the two.
  const Status status = HostMovieError();
  *valid = status == kSuccess;
  return status;
}

ComponentResult GetSettings(SoundExporter* exporter, AtomContainer* atoms) {
  if (!atoms) return kBadParameter;
  return exporter->choice.GetAtoms(exporter->settingsMovie, exporter->settingsTrack, atoms);
}

ComponentResult SetSettings(SoundExporter* exporter, AtomContainer atoms) {
  if (!atoms) return kBadParameter;
  // Comes before the atoms are taken over, so the reader is gone even if SetAtoms fails.
  exporter->movieExport.Forget();
  return exporter->choice.SetAtoms(exporter->settingsMovie, exporter->settingsTrack, atoms);
}

using Selectors =
    ExporterSelectors<SoundExporter, On<-13, SetProperty>, On<-12, GetProperty>,
                      On<-11, GetPropertyInfo>, On<-1, Open>, On<133, SetSampleDescription>,
                      On<134, exporting::DoUserDialog<SoundExporter, AskUser>>,
                      On<137, WriteFromSource>, On<139, Validate>, On<140, GetSettings>,
                      On<141, SetSettings>>;

}  // namespace

// The member pointer shows the dispatcher where an instance keeps its override.
EXPORTED ComponentResult SpitSoundComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchOverridable<Selectors, &SoundExporter::override>(block, storage);
}

}  // namespace soundfile
