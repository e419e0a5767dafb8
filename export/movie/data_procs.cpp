#include "export/movie/data_procs.h"

#include "export/movie/properties.h"
#include "export/movie/settings_bridge.h"
#include "export/movie/settings_queries.h"
#include "export/sources/sound_source.h"
#include "export/sources/video_choice.h"

namespace exporting {
namespace {

// Audio settings leave open what follows the source, such as the sample rate, until they know it.
Status FitAudioSettings(MovieExporter& exporter, const Selection& selection) {
  MemoryWatch watch;
  OwnedInstance& audio = exporter.soundSettingsInUse;
  if (watch(OpenSoundSettings('audi', exporter.settings.sound.Get(), audio)) &&
      watch(GiveSourceSound(audio.Get(), selection.movie, selection.track)))
    watch(TakeFlatSettings('audi', audio.Get(), exporter.settings.sound));
  return watch.Failure();
}

Status OpenSound(MovieExporter& exporter, const Selection& selection, OwnedSource& source) {
  const Switches& switches = exporter.switches;
  exporter.soundSettingsInUse.Reset();
  if (switches.throughSoundExporter) return kNoTrack;
  if (switches.audioSettings)
    if (const Status status = FitAudioSettings(exporter, selection)) return status;
  const SoundForm form = switches.shortStereoSound      ? SoundForm::kShortStereo
                         : switches.olderSoundConverter ? SoundForm::kShort
                                                        : SoundForm::kForSettings;
  return OpenSoundSource(selection, form, exporter.records, QueryFor(exporter, 'soun'), source);
}

Status OpenVideo(MovieExporter& exporter, const Selection& selection, OwnedSource& source) {
  ExportSettings& settings = exporter.settings;
  NoteSourceGeometry(selection.movie, selection.track, settings.geometry);
  MemoryWatch watch;
  if (OwnedInstance video;
      watch(OpenVideoSettings('vide', settings, MovieExporter::kVideoPrefFlags, video)))
    watch(TakeFlatSettings('vide', video.Get(), settings.video));
  if (const Status status = watch.Failure()) return status;

  const VideoChoice choice{.framesAreScaled = settings.geometry.Output().size.Given() ||
                                              exporter.switches.framesAreScaled,
                           .alwaysRender = IsOn(exporter, 'vcom')};
  return OpenVideoSource(selection, choice, QueryFor(exporter, 'vide'), source);
}

}  // namespace

ComponentResult AddDataSource(MovieExporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon) {
  const DataSource source{kind,  timeScale, property,
                          fetch, refCon,    static_cast<i32>(exporter->sources.size()) + 1};
  if (!source.Complete() || !trackId) return kBadParameter;
  exporter->sources.push_back(
      {source, IsOn(*exporter, kind == 'soun' ? 'smec' : 'vseq'), IsOn(*exporter, 'nssp')});
  *trackId = source.trackId;
  return kSuccess;
}

ComponentResult NewDataProcs(MovieExporter* exporter, FourCC kind, i32* timeScale, Movie movie,
                             Track track, i32 start, i32 duration, DataPropertyProc* property,
                             DataFetchProc* fetch, void** refCon) {
  if (!property || !fetch || !refCon) return kBadParameter;
  *property = nullptr;
  *fetch = nullptr;
  *refCon = nullptr;
  if (!movie || (kind != 'soun' && kind != 'vide')) return kBadParameter;

  OwnedSource source;
  const auto open = kind == 'soun' ? OpenSound : OpenVideo;
  if (const Status status = open(*exporter, {movie, track, start, duration}, source)) return status;
  if (timeScale) *timeScale = source->TimeScale();
  *property = MovieSource::PropertyProc;
  *fetch = MovieSource::FetchProc;
  *refCon = source.release();
  return kSuccess;
}

ComponentResult DisposeDataProcs(MovieExporter* exporter, DataPropertyProc, DataFetchProc,
                                 void* refCon) {
  const OwnedSource source(static_cast<MovieSource*>(refCon));
  if (source && source->Kind() == 'soun') exporter->soundSettingsInUse.Reset();
  return kSuccess;
}

ComponentResult Validate(MovieExporter*, Movie movie, Track track, Bool8* valid) {
  constexpr FourCC kHasNoDuration = 'noti';
  if (!valid) return kBadParameter;
  *valid = !HasCharacteristic(movie, track, kHasNoDuration) &&
           (!movie || IsSeen(movie, track) || IsHeard(movie, track));
  return kSuccess;
}

}  // namespace exporting
