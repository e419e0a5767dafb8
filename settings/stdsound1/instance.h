#pragma once

#include <string>

#include "settings/dialog_client.h"
#include "settings/stdsound1/sound_settings.h"

namespace stdsound1 {

constexpr u32 kVersion = 0x00030014;

// The record of one open instance.
struct Sound {
  Instance self = 0;
  SoundSettings settings;

  // What may be offered.
  std::optional<std::vector<u8>> allowedFormats;  // their codes, as 'ctyl'
  u8 allowVariableRate = 0, allowRateChange = 0;

  u32 prefFlags = 0x20;
  settings::DialogClient dialogClient{};
  DialogExtras sheet{};
};

// dialog/request_settings.cpp
ComponentResult RequestSettings(Sound* sound);

// formats.cpp
bool IsAllowed(const Sound& sound, FourCC format);  // by the client's list
std::string FormatName(FourCC format);  // empty for uncompressed sound, or when nothing serves it
// The subtypes of the compressors that the client may be offered, in the order of the registry.
std::vector<FourCC> OfferedFormats(const Sound& sound);

// information.cpp
ComponentResult GetInformation(Sound* sound, FourCC type, void* value);
ComponentResult SetInformation(Sound* sound, FourCC type, const void* value);

// settings_atoms.cpp
ComponentResult SettingsToAtoms(Sound* sound, AtomContainer* container);
ComponentResult SettingsFromAtoms(Sound* sound, AtomContainer container);

// summary.cpp
ComponentResult GetSummary(Sound* sound, Handle* text);

}  // namespace stdsound1
