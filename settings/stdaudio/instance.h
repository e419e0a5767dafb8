#pragma once

#include "host/owned_keelwork.h"
#include "settings/stdaudio/chain/chain.h"

namespace stdaudio {

constexpr u32 kVersion = 0x00030015;

// The record of one open instance. Settings and chain agree at all times: only a Change replaces
// them.
struct Audio {
  Instance self = 0;
  Settings settings;
  std::shared_ptr<Chain> chain;  // a conversion holds it too: its source may change the settings
  bool dialogRuns = false, codecDialogRuns = false;

  OwnedKW<PropertyListeners> listeners;
  u64 unannounced = 0;  // a bit for each row of the table of properties
  bool isAnnouncing = false;
};

// properties.cpp
ComponentResult GetPropertyInfo(Audio* audio, FourCC propertyClass, FourCC id, FourCC* type,
                                u32* size, u32* flags);
ComponentResult GetProperty(Audio* audio, FourCC propertyClass, FourCC id, u32 room, void* value,
                            u32* sizeUsed);
ComponentResult SetProperty(Audio* audio, FourCC propertyClass, FourCC id, u32 size,
                            const void* value);

// notices.cpp
ComponentResult AddListener(Audio* audio, FourCC propertyClass, FourCC id,
                            PropertyListenerProc listener, void* refCon);
ComponentResult RemoveListener(Audio* audio, FourCC propertyClass, FourCC id,
                               PropertyListenerProc listener, void* refCon);
// Tells the listeners how the settings differ from those before, and of one more property, or 0.
void Announce(Audio& audio, const Settings& before, FourCC also);

// settings_atoms.cpp
ComponentResult SettingsToAtoms(Audio* audio, AtomContainer* container);
ComponentResult SettingsFromAtoms(Audio* audio, AtomContainer container);

// summary.cpp
ComponentResult GetSummary(Audio* audio, Handle* text);
ComponentResult GetSummaryString(Audio* audio, KWString* string);

}  // namespace stdaudio
