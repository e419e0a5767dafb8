#pragma once

#include "settings/stdaudio/dialog/codec_parameters.h"

namespace stdaudio {

// How the user likes the dialog; the host keeps it from one run to the next.
struct DialogPreferences {
  ParameterFilter filter;
  bool bypasses = false;  // the preview plays the source
};

DialogPreferences ReadDialogPreferences();
// Those that the dialog has a control for. Without memory the stored ones stay.
void StoreDialogPreferences(const DialogPreferences& preferences);

}  // namespace stdaudio
