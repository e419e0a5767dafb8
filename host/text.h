#pragma once

#include "host/routine.h"
#include "host/types.h"

struct DateRecord {  // 0xFFFF = unknown
  u16 year, month, day, hour, minute, second;
};

enum FontNumber : i16 { kSystemFont = 0, kSmallDialogFont = -1 };
enum TextMode : i16 {
  kTextCopy = 0,
  kTextNormal = 1,
  kTextDimmed = 49
};  // a copy has its background
enum Justification : i16 { kJustifyLeft = 0, kJustifyCentre = 1, kJustifyRight = -1 };

// Text that a routine answers goes into a buffer of 256 bytes, length byte first.

// The encoding of resource texts, as the KWString routines take it: 0x0201.
HOST_ROUTINE(0x250004, HostTextSystemEncoding, u32());
// Sets the font of the current port.
HOST_ROUTINE(0x290001, HostTextSetFont, void(i16 font));
// Sets its text size.
HOST_ROUTINE(0x290002, HostTextSetSize, void(i16 size));
// Sets the bits of its text face.
HOST_ROUTINE(0x290003, HostTextSetStyle, void(i16 face));
// Sets its TextMode.
HOST_ROUTINE(0x290004, HostTextSetMode, void(i16 mode));
// The name of a font; empty when it is unknown.
HOST_ROUTINE(0x290005, HostFontGetName, void(i16 font, u8* name));
// The number of a font; 0 when it is unknown.
HOST_ROUTINE(0x290006, HostFontGetNumber, void(PString name, i16* number));
// The width of a text in pixels, in the current port's font.
HOST_ROUTINE(0x290007, HostTextStringWidth, i16(PString text));
// Draws a text at the pen and moves the pen behind it.
HOST_ROUTINE(0x290008, HostTextDrawString, void(PString text));
// Draws wrapped text in the current font and mode.
HOST_ROUTINE(0x290009, HostTextDrawInBox,
             void(const void* characters, i32 length, const Rect* box, i16 justification));
// Above 0 when a sorts behind b, below 0 before it, 0 only when they are the same. Case counts only
// between texts that are the same without it.
HOST_ROUTINE(0x29000B, HostTextOrder, i16(PString a, PString b, u8 reserved1, u8 reserved2));
// The decimal number at the beginning of a text, after spaces, held to the range of i32; 0 when
// there is none.
HOST_ROUTINE(0x29000D, HostTextToNumber, void(PString text, i32* number));
// The date as host seconds, which count from 1 January 1970. Unknown fields count as their lowest
// value.
HOST_ROUTINE(0x290011, HostDateToSeconds, void(const DateRecord* date, u32* seconds));
// The date as year-month-day.
HOST_ROUTINE(0x290012, HostTextFromDate, void(u32 seconds, i16 form, u8* text));
// The time of day as hour:minute:second.
HOST_ROUTINE(0x290013, HostTextFromTime, void(u32 seconds, i16 form, u8* text));
