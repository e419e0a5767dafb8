#pragma once

#include "settings/stdaudio/dialog/codec_parameters.h"
#include "settings/stdaudio/instance.h"

namespace stdaudio {

// The quality of the settings themselves is shown like a parameter of a codec.
inline ParameterName RenderQuality() { return {u"RenderQualitySettings", u"RenderQuality"}; }

// Only reads the settings. The format with which the dialog began stays among those to choose from.
AudioStatus MakeView(Audio& audio, FourCC firstFormat, const ParameterFilter& filter,
                     const DialogTexts& texts, View& view);

}  // namespace stdaudio
