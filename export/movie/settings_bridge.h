#pragma once

#include "export/movie/exporter.h"
#include "host/owned_instance.h"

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

// Of what is exported; track 0 is the whole movie, and movie 0 nothing yet.
SourceGeometry GeometryOf(Movie movie, Track track);
Status GiveSourceGeometry(Instance video, Movie movie, Track track);

// The same for sound. Audio settings leave open what follows the source, such as the sample rate;
// an instance that is opened here has settled it.
Status OpenSoundSettingsFor(Movie movie, Track track, FourCC kind, Handle flat,
                            OwnedInstance& instance);

}  // namespace exporting
