#pragma once

#include "export/movie/exporter.h"

// The exporter keeps flat settings and leaves their meaning to the settings components: these load
// an instance of one, and take back what it holds.
namespace exporting {

// Kind is 'vide' or 'imag'.
Status OpenVideoSettings(FourCC kind, const ExportSettings& settings, u32 prefFlags,
                         OwnedInstance& instance);
// Kind is 'soun' or 'audi'; flat may be null.
Status OpenSoundSettings(FourCC kind, Handle flat, OwnedInstance& instance);

// The kind that serves video: 'vide', or 'imag' where that is missing.
FourCC VideoSettingsKind();
inline FourCC SoundSettingsKind(const MovieExporter& exporter) {
  return exporter.switches.audioSettings ? 'audi' : 'soun';
}

// The flat settings of an instance of that kind; they stay as they were after a failure.
Status TakeFlatSettings(FourCC kind, Instance instance, OwnedHandle& flat);

Status PushGeometry(const VideoGeometry& geometry, Instance video);
Status PullGeometry(Instance video, VideoGeometry& geometry);

// Size and aperture mode of what is exported; track 0 is the whole movie.
void NoteSourceGeometry(Movie movie, Track track, VideoGeometry& geometry);
Status GiveSourceGeometry(Instance video, Movie movie, Track track);

// Tells audio settings which sound they will get.
Status GiveSourceSound(Instance audio, Movie movie, Track track);

// Audio settings leave open what follows the source, such as the sample rate, until they know it.
// This settles that in the flat settings, and leaves the instance open that did it.
Status FitAudioSettings(Movie movie, Track track, OwnedHandle& flat, OwnedInstance& audio);

}  // namespace exporting
