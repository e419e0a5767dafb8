#pragma once

#include <string>

#include "host/handle_bytes.h"
#include "host/settings_calls.h"

// What an instance of a settings component says of itself, in lines that end in '\r'.
inline std::string SummaryOf(Instance settings) {
  OwnedHandle text;
  CallStdCompressionGetSettingsDescription(settings, text.Out());
  const std::span<const u8> characters = HandleBytes(text.Get());
  return {characters.begin(), characters.end()};
}
