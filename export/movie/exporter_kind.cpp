/*
 * Holds the points where the two movie exporters part ways, as two constant records that the rest
 * of the exporter reaches through its kind. The newer one opens sound and video by separate roads,
 * chosen by the exporter's switches and settings, while the older one sends either kind to a
 * single opener. Each record brings its own test for which tracks count, and the older one adds
 * lists of property codes that it treats differently.
 */
#include "export/movie/exporter_kind.h"

#include "export/movie/properties.h"
#include "export/movie/settings_queries.h"
#include "export/sources/exported_sound_source.h"
#include "export/sources/older_choice.h"
#include "export/sources/sound_source.h"
#include "export/sources/video_choice.h"

namespace exporting {
namespace {

// The movie's enabled sound tracks matter only when no track was selected. None of them gives
// kNoTrack, exactly one becomes the selection, and with two or more the track stays null, so the
// source is opened for the movie as a whole. The selection is a copy, so the caller's stays as it
// was.
Status OpenSoundThroughExporter(MovieExporter& exporter, Selection selection, OwnedSource& source) {
  if (const Tracks tracks = EnabledTracksOfType(selection.movie, 'soun'); !selection.track) {
    if (tracks.empty()) return kNoTrack;
    if (tracks.size() == 1) selection.track = tracks.front();
  }
  return OpenExportedSoundSource(selection, MovieSource::kFull,
                                 QueryFor(exporter, 'soun', selection), source);
}

Status OpenSound(MovieExporter& exporter, const Selection& selection, OwnedSource& source) {
  const Switches& switches = exporter.switches;
  if (switches.throughSoundExporter) return OpenSoundThroughExporter(exporter, selection, source);
  // The order decides when several switches are on: the sound exporter's road comes first, then
  // short stereo, then the older converter's short form.
  const SoundForm form = switches.shortStereoSound      ? SoundForm::kShortStereo
                         : switches.olderSoundConverter ? SoundForm::kShort
                                                        : SoundForm::kForSettings;
  return OpenSoundSource(selection, form, exporter.records, QueryFor(exporter, 'soun', selection),
                         source);
}

Status OpenVideo(MovieExporter& exporter, const Selection& selection, OwnedSource& source) {
  // An output size in the settings is enough to treat frames as scaled, even with the switch off.
  const VideoChoice choice{.framesAreScaled = exporter.settings.geometry.Output().size.Given() ||
                                              exporter.switches.framesAreScaled,
                           .alwaysRender = IsOn(exporter, 'vcom')};
  return OpenVideoSource(selection, choice, QueryFor(exporter, 'vide', selection), source);
}

Status OpenSource(MovieExporter& exporter, FourCC kind, const Selection& selection,
                  OwnedSource& source) {
  // Whatever is not 'soun' is opened as video, so other kinds have to be sorted out before this
  // call.
  return (kind == 'soun' ? OpenSound : OpenVideo)(exporter, selection, source);
}

// A client may ask without a movie whether this exporter serves at all.
bool IsSeenByNewer(Movie movie, Track track) { return !movie || IsSeen(movie, track); }

// ---- The older exporter ----

Status OpenSourceOfOlder(MovieExporter& exporter, FourCC kind, const Selection& selection,
                         OwnedSource& source) {
  return OpenOlderSource(kind, selection, exporter.settings.geometry.Output().size.Given(),
                         QueryFor(exporter, kind), source);
}

// Text alone is enough for it.
bool IsSeenByOlder(Movie movie, Track track) {
  // Without a track the question is about the whole movie, and one seen track answers it.
  return track ? IsSeen(movie, track) : !SeenTracks(movie).empty();
}

// The older record keeps spans over these arrays, not copies, so they must stay at namespace
// scope. 'hrau' stands in two lists because each is a list of its own in the record.
constexpr FourCC kUnknownToOlder[] = {'twdt', 'thgt', 'hrau'};
constexpr FourCC kMissingInOlder[] = {'regm', 'regt', 'tmpd', 'pfsm', 'dedw',
                                      'dedh', 'derw', 'derh', 'fppp', 'hrau'};
constexpr FourCC kFixedInOlder[] = {'smsc', 'smec', 'smss'};
constexpr u32 kWithoutResources = 0x10000000;

}  // namespace

const ExporterKind kMovieExporterKind{.openSource = OpenSource,
                                      .isSeen = IsSeenByNewer,
                                      .fileType = 'MooV',
                                      .flattenCreateFlags = kWithoutResources};
// With no file type and no flatten flags given, both stay 0: MovieFile::Create then sets no type,
// and the host flattens without extra flags.
const ExporterKind kOlderMovieExporterKind{.openSource = OpenSourceOfOlder,
                                           .isSeen = IsSeenByOlder,
                                           .unansweredQuestions = kUnknownToOlder,
                                           .missingProperties = kMissingInOlder,
                                           .fixedProperties = kFixedInOlder,
                                           .tellsSkipping = true};

}  // namespace exporting
