#pragma once

#include "host/routine.h"
#include "host/types.h"

// By default all are unset.

// Named one-byte preference. Kind 0xA98A: unset gives the default. Kind 0xAA8A
// ("OfferEightChannelLayouts", passed with 1): unset leaves the byte as the caller preset it.
HOST_ROUTINE(0x240001, HostPreferenceReadNamed,
             Status(CString name, u8* value, i32 defaultValue, i32 zero, u32 kind));
// Setting of exactly that size ('lges' 'snda', 4 bytes, bit value 2 = use an override exporter of
// type 'spt1'); an error when unset, which is normal.
HOST_ROUTINE(0x240002, HostGlobalSettingRead,
             Status(FourCC settingClass, FourCC key, u32 size, void* value));
// Hands out the host's preference container, 0 when there is none (root child 'legc' id 1, 4
// bytes).
HOST_ROUTINE(0x240003, HostAtomContainerLock, Status(AtomContainer* container));
// Gives that container back.
HOST_ROUTINE(0x240004, HostAtomContainerUnlock, void(AtomContainer container, i32 zero));
// Copy of the container stored under the key, owned by the caller; an error and 0 when nothing is
// stored.
HOST_ROUTINE(0x240005, HostStoredSettingsRead, Status(FourCC key, AtomContainer* container));
// Stores a copy for later runs; the caller still releases its own.
HOST_ROUTINE(0x240006, HostStoredSettingsWrite, Status(FourCC key, AtomContainer container));
