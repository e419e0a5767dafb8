#pragma once

#include "host/image_records.h"
#include "host/routine.h"

// Makes the colour lookup object (a DitherIndexTable) for the 8-bit destination of the running
// selector 512 or 514, or brings the one in *object up to date. On an error *object keeps a valid
// value or 0.
HOST_ROUTINE_GIVEN(0x270001, HostColourLookupNew, "HostCodecBufferNew",
                   Status(u32 reserved1, u32 reserved2, ColourLookup* object, u32 reserved3,
                          u32 reserved4));
// 1 locks, 0 unlocks. The data never move, so a codec may keep their address from begin band on.
HOST_ROUTINE_GIVEN(0x270002, HostColourLookupLock, "HostCodecBufferLock",
                   Status(ColourLookup object, u32 lock));
// Frees the object; 0 does nothing.
HOST_ROUTINE_GIVEN(0x270003, HostColourLookupRelease, "HostCodecBufferRelease",
                   void(ColourLookup object));
// Says whether an ICC profile belongs to a picture of this depth: 24 is colour, 40 gray. Only the
// answer tells, not the status.
HOST_ROUTINE_GIVEN(0x270004, HostIccProfileFitsDepth, "HostCodecHelperCall",
                   Status(Handle iccProfile, u32 reserved, i16 depth, u8* answer));
// Appends the host's pixel formats of a depth, the preferred one (0 = none) first, and leaves
// *cursor behind them; the caller writes the closing 0. 8: 8; 16: 16, 'L555', 'L565'; 32: 32,
// 'BGRA', 'ABGR', 'RGBA'. Never more than 10.
HOST_ROUTINE(0x270005, HostPixelFormatListAdd, void(u32 depth, u32** cursor, FourCC preferred));
// Makes a pixel format known. The record is copied; a second one replaces it.
HOST_ROUTINE(0x270006, HostPixelFormatRegister,
             Status(FourCC format, const PixelFormatRegistration* record));
