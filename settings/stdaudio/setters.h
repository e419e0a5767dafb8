#pragma once

#include "settings/stdaudio/change.h"

// What setting a property does. Those that take bytes take none as "remove it".
namespace stdaudio {

// input_setters.cpp
AudioStatus SetInputFormat(Change& change, StreamFormatRecord format);
AudioStatus SetInputDescription(Change& change, SoundDescHandle description);
AudioStatus SetInputLayout(Change& change, ByteView layout);
AudioStatus SetInputCookie(Change& change, ByteView cookie);

// output_setters.cpp
AudioStatus SetOutputFormat(Change& change, StreamFormatRecord format);
AudioStatus SetOutputDescription(Change& change, SoundDescHandle description);
AudioStatus SetOutputLayout(Change& change, ByteView layout);
AudioStatus SetOutputCookie(Change& change, ByteView cookie);
AudioStatus SetCodecSettings(Change& change, KWArray codecSettings);
AudioStatus SetQuality(Change& change, u32 quality);

// Another codec, as a user chooses it: the rest stays as far as it can, and linear PCM comes back
// as it was last.
AudioStatus SwitchFormat(Change& change, FourCC id);
// Moves linear PCM that nobody has asked for just now into the depths that the client allows.
void ObeyAllowedDepths(const Settings& settings, StreamFormatRecord& format);
// Takes the format as the output, with the nearest applicable layout and rate. Builds no chain.
AudioStatus FitOutput(Settings& settings, StreamFormatRecord format);
// Takes a layout that is applicable, else -206. Builds no chain.
AudioStatus TakeOutputLayout(Settings& settings, ByteView layout);
// -2209 unless the layout has the channels of the format.
AudioStatus CheckChannels(ByteView layout, const StreamFormatRecord& format);
// To a chain that the change has built.
AudioStatus WriteCodecSettings(Change& change, KWArray codecSettings);

// restrictions.cpp
AudioStatus RestrictFormats(Change& change, ByteView ids);
AudioStatus RestrictLayouts(Change& change, ByteView tags);
AudioStatus RestrictRates(Change& change, ByteView ranges);
AudioStatus RestrictDepths(Change& change, ByteView depths);
AudioStatus ExcludeVariableRate(Change& change, u8 exclude);
AudioStatus PrescribePcmFlags(Change& change, PcmFlags flags);

}  // namespace stdaudio
