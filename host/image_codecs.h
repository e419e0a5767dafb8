#pragma once

#include "host/image_records.h"
#include "host/routine.h"

// Makes the colour lookup object (a DitherIndexTable) for the current 8-bit destination, or brings
// the one in *object up to date; on an error *object keeps a valid value or 0. The current
// destination is that of the running selector 512 or 514, outside one the standard 8-bit table.
HOST_ROUTINE(0x270001, HostCodecBufferNew,
             Status(u32 reserved1, u32 reserved2, ColourLookup* object, u32 reserved3,
                    u32 reserved4));
// 1 locks, 0 unlocks. Always 0, the data never moves, so a codec may keep its address from begin
// band on.
HOST_ROUTINE(0x270002, HostCodecBufferLock, Status(ColourLookup object, u32 lock));
// Disposes of it; 0 allowed.
HOST_ROUTINE(0x270003, HostCodecBufferRelease, void(ColourLookup object));
// Says whether the ICC profile belongs into the output (depth 24 colour, 40 gray). *answer = 1 for
// every profile that is not empty; the result is not used.
HOST_ROUTINE(0x270004, HostCodecHelperCall,
             Status(Handle iccProfile, u32 reserved, i16 depth, u8* answer));
// Appends the host's pixel formats of depth 8, 16 or 32, the preferred one (0 = none) first and not
// twice, and leaves *cursor at the next free entry; the caller writes the closing 0. At most 10
// entries a call: the callers' lists hold 33. 8: 8; 16: 16, 'L555', 'L565'; 32: 32, 'BGRA', 'ABGR',
// 'RGBA'; a preferred format outside the set is ignored.
HOST_ROUTINE(0x270005, HostPixelFormatListAdd, void(u32 depth, u32** cursor, FourCC preferred));
// Makes a pixel format known; the record is copied, a repeated registration replaces it and answers
// 0.
HOST_ROUTINE(0x270006, HostPixelFormatRegister,
             Status(FourCC format, const PixelFormatRegistration* record));
