#pragma once

#include "settings/stdaudio/dialog/view.h"
#include "settings/stdaudio/instance.h"

// What the user's choices do to the settings. One that is refused changes nothing.
namespace stdaudio {

ComponentResult TakeFormat(Audio& audio, FourCC format);
ComponentResult TakeLayout(Audio& audio, u32 tag);
ComponentResult TakeRate(Audio& audio, f64 rate);  // 0 = the recommended one
// In kilohertz, or the name of the recommended rate. -206 for what is no applicable rate.
ComponentResult TakeTypedRate(Audio& audio, const Text& text, const DialogTexts& texts);
ComponentResult TakeDepth(Audio& audio, u32 bits);
ComponentResult TakePcmOption(Audio& audio, PcmOption option, bool isChecked);
ComponentResult TakeParameter(Audio& audio, const ParameterName& name, i32 value);

// Gives an output whose layout the dialog could not offer the nearest one that it can.
ComponentResult TakeApplicableLayout(Audio& audio);

}  // namespace stdaudio
