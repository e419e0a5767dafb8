#pragma once

#include "host/memory.h"
#include "host/owned.h"
#include "settings/stdaudio/model/settings.h"

namespace stdaudio {

using OwnedBlock = Owned<void*, HostBlockRelease>;

// Up to ten seconds of the sound of the preview's movie, from its current time on, interleaved.
struct Excerpt {
  Side sound;
  OwnedBlock samples;
  u32 frames = 0;

  // How it was read.
  bool isDiscrete = false;
  u32 quality = 0;

  u32 Size() const { return frames * sound.format.bytesPerFrame; }
  // Whether these settings would have it read the same way.
  bool Suits(const Settings& settings) const;
};

// -2166 where there is no sound.
Status ReadExcerpt(const Settings& settings, Excerpt& excerpt);

}  // namespace stdaudio
