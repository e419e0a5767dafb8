#pragma once

#include "settings/stdaudio/change.h"

// The flat form of the settings. The container holds the same records, so it passes through here.
namespace stdaudio {

AudioStatus Flatten(const Audio& audio, Bytes& flat);

enum class Origin { kFlat, kContainer };
AudioStatus Restore(Change& change, ByteView flat, Origin origin);

}  // namespace stdaudio
