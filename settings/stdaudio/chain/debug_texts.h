#pragma once

#include "settings/stdaudio/chain/converter.h"
#include "settings/stdaudio/chain/mix_map.h"

// What goes to the standard error stream while the preference "StdAudioDebug" is set.
namespace stdaudio {

constexpr CString kInputLabel = "StdAudio  inDesc:", kOutputLabel = "StdAudio outDesc:";

void PrintInput(const Side& input, const Converter& converter);
void PrintOutput(const Side& output, const Converter& converter);
void PrintCorrectedFormat(const StreamFormatRecord& format, CString label);
void PrintMixMap(MixMap& map);
void PrintLayout(const Bytes& layout, CString label);
// The text goes on with ":" and the bytes, or with " to NULL".
void PrintCookieChange(const Bytes& cookie, CString text);

}  // namespace stdaudio
