#pragma once

#include "settings/stdaudio/instance.h"

// The selectors that ask the user.
namespace stdaudio {

// The settings dialog, which is a window of Windows and exists there alone. -128 = cancelled.
ComponentResult RequestSettings(Audio* audio);

// The options dialog of the output's codec; nothing happens where that has none.
ComponentResult RequestCodecOptions(Audio* audio);

}  // namespace stdaudio
