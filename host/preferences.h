#pragma once

#include "host/routine.h"
#include "host/types.h"

// What becomes of the value when a preference is not set.
enum PreferenceKind : u32 {
  kDefaultUnlessSet = 0xA98A,
  kUnchangedUnlessSet = 0xAA8A,
};

// Reads a named one-byte preference.
HOST_ROUTINE(0x240001, HostPreferenceReadNamed,
             Status(CString name, u8* value, i32 defaultValue, i32 zero, u32 kind));
inline u8 NamedPreference(CString name, u8 byDefault = 0) {
  u8 value = byDefault;
  HostPreferenceReadNamed(name, &value, byDefault, 0, kDefaultUnlessSet);
  return value;
}
// Reads a setting of exactly that size; an error when it is not set, which is normal. 'lges'
// 'snda', 4 bytes: bit value 2 = use an override exporter of type 'spt1'.
HOST_ROUTINE(0x240002, HostGlobalSettingRead,
             Status(FourCC settingClass, FourCC key, u32 size, void* value));
// Hands out the host's preference container, 0 when there is none. Its root child 'legc' with id 1
// holds 4 bytes.
HOST_ROUTINE_GIVEN(0x240003, HostPreferenceContainerLock, "HostAtomContainerLock",
                   Status(AtomContainer* container));
// Gives that container back.
HOST_ROUTINE_GIVEN(0x240004, HostPreferenceContainerUnlock, "HostAtomContainerUnlock",
                   void(AtomContainer container, i32 zero));
// Copy of the container that is stored under the key, owned by the caller; an error and 0 when
// there is none.
HOST_ROUTINE(0x240005, HostStoredSettingsRead, Status(FourCC key, AtomContainer* container));
// Stores a copy of the container for later runs.
HOST_ROUTINE(0x240006, HostStoredSettingsWrite, Status(FourCC key, AtomContainer container));
