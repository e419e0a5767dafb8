#pragma once

#include "export/sound/sound_settings.h"

// Sound descriptions in the version that a step needs.
namespace soundfile {

constexpr u32 kUsualQuality = 64;  // of converters

inline Status DescribeInVersion2(const exporting::StreamSound& sound, OwnedHandle& description) {
  return HostSoundDescriptionFromFormat(
      &sound.format, sound.layout.data(), static_cast<u32>(sound.layout.size()),
      sound.cookie.data(), static_cast<u32>(sound.cookie.size()), 'mvv2', description.Out());
}

// kBadParameter for sound that this version cannot describe.
inline Status ConvertToVersion1(SoundDescHandle description, OwnedHandle& converted) {
  u32 size = sizeof(Handle);
  return HostSoundDescriptionConvert(&description, converted.Out(), 'sdny', 'sdv1',
                                     sizeof description, &size);
}

}  // namespace soundfile
