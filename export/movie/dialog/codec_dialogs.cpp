/*
 * Runs the settings components behind the buttons of the export dialog, and has them describe
 * themselves for its summaries. A call opens an instance loaded with the working settings, lets it
 * show its dialog or answer a question, and takes its settings back after a success. The instance
 * goes with its owner at the end of the call, so the settings are what carries a change from one
 * button to the next.
 */
#include "export/movie/dialog/codec_dialogs.h"

#include "dialogs/settings_summary.h"
#include "dialogs/test_picture.h"
#include "export/movie/dialog/size_dialog.h"
#include "export/movie/settings_bridge.h"
#include "export/offers.h"
#include "export/sound/movie_sound.h"
#include "host/component_calls.h"

namespace exporting {
namespace {

// Each is empty when it cannot be opened with all of the settings.
OwnedInstance OpenVideo(FourCC kind, const CodecDialogs& dialogs) {
  OwnedInstance video;
  // A non-zero status from either step gives up the instance. The movie's geometry goes to 'vide'
  // alone, the kind from which TakeVideo also reads it back.
  if (OpenVideoSettings(kind, dialogs.settings, MovieExporter::kVideoPrefFlags, video) ||
      (kind == 'vide' && GiveSourceGeometry(video.Get(), dialogs.movie, dialogs.track)))
    return {};
  return video;
}

OwnedInstance OpenSound(FourCC kind, const CodecDialogs& dialogs) {
  OwnedInstance sound;
  if (OpenSoundSettingsFor(dialogs.movie, dialogs.track, kind, dialogs.settings.sound.Get(), sound))
    return {};
  return sound;
}

// The geometry comes along, for another compressor has another size of its own.
void TakeVideo(FourCC kind, Instance video, ExportSettings& settings) {
  // Pulled into a copy, so that the geometry in the settings changes only together with the
  // component's own settings.
  VideoGeometry geometry = settings.geometry;
  if (kind == 'vide' && PullGeometry(video, geometry) != kSuccess) return;
  if (TakeFlatSettings(kind, video, settings.video) == kSuccess) settings.geometry = geometry;
}

// Tells the audio component about the movie before its dialog opens. Without a movie the channel
// count stays 0, and LayoutsToOffer decides what that offers. A failed count stops the dialog,
// whereas a property that the component refuses is passed over.
Status PrepareAudioDialog(Instance audio, Movie movie, Track track) {
  u32 channels = 0;
  if (movie)
    if (const Status status = CountDiscreteChannels(movie, track, channels)) return status;
  const auto set = [audio](FourCC id, const auto& value) {
    CallComponentSetProperty(audio, 'scda', id, sizeof value, &value);
  };
  const std::vector<u32> layouts = LayoutsToOffer(channels);
  CallComponentSetProperty(audio, 'scda', 'crl#', static_cast<u32>(std::span(layouts).size_bytes()),
                           layouts.data());
  set('chlp', u32{StreamFormatRecord::kNonInterleaved});  // in a file the channels lie together
  set('prmv', movie);
  set('prtk', track);
  return kSuccess;
}

}  // namespace

std::string CodecDialogs::VideoSummary() const {
  return SummaryOf(OpenVideo(VideoSettingsKind(), *this).Get());
}

std::string CodecDialogs::SoundSummary() const {
  return SummaryOf(OpenSound(SoundSettingsKind(exporter), *this).Get());
}

FourCC CodecDialogs::VideoCodec() const {
  settings::SptlRecord spatial{};
  // The record starts zeroed because the status is ignored, and the codec has to be 0 without a
  // component.
  CallStdCompressionGetInfo(OpenVideo(VideoSettingsKind(), *this).Get(), 'sptl', &spatial);
  return spatial.codecType;
}

void CodecDialogs::AskForVideo() {
  const FourCC kind = VideoSettingsKind();
  const OwnedInstance video = OpenVideo(kind, *this);
  if (!video) return;
  CallStdCompressionSetInfo(video.Get(), 'shee', &owner);
  if (RequestSettingsForMovie(video.Get(), movie, track) == kSuccess)
    TakeVideo(kind, video.Get(), settings);
}

void CodecDialogs::AskForSize() {
  // Always 'vide', whatever VideoSettingsKind says, since sizes are read back from that kind
  // alone.
  const OwnedInstance video = OpenVideo('vide', *this);
  if (!video) return;
  // The settings tell the compressor's own size only while they use it.
  VideoGeometry probe = settings.geometry, chosen = settings.geometry;
  probe.usesEncoderFrame = true;
  // Pushing the probe and pulling it again makes the component fill in ofEncoder for the size
  // dialog. The user's choice is then pushed over the probe, or TakeVideo would read the probe
  // back as the choice.
  if (PushGeometry(probe, video.Get()) == kSuccess &&
      PullGeometry(video.Get(), probe) == kSuccess &&
      RunSizeDialog(exporter.self, GeometryOf(movie, track).size, probe.ofEncoder, chosen) ==
          kSuccess &&
      PushGeometry(chosen, video.Get()) == kSuccess)
    TakeVideo('vide', video.Get(), settings);
}

void CodecDialogs::AskForSound() {
  const FourCC kind = SoundSettingsKind(exporter);
  const OwnedInstance sound = OpenSound(kind, *this);
  if (!sound) return;
  // The two kinds of component are prepared differently: 'soun' is given the owning dialog, the
  // other one the movie's layouts and track.
  if (kind == 'soun')
    CallStdCompressionSetInfo(sound.Get(), 'shee', &owner);
  else if (PrepareAudioDialog(sound.Get(), movie, track) != kSuccess)
    return;
  if (CallStdCompressionRequestImageSettings(sound.Get()) == kSuccess)
    TakeFlatSettings(kind, sound.Get(), settings.sound);
}

}  // namespace exporting
