#pragma once

#include "host/routine.h"
#include "host/types.h"

struct NumberParts {
  u8 bytes[172];
};  // locale's number-parts table; 4, 10, 12, 20 and 28
struct NumberFormat {
  u8 bytes[256];
};  // size; no caller looks inside
struct DateRecord {
  u16 year, month, day, hour, minute, second;
};  // 0xFFFF = unknown

// Text that a routine answers goes into a u8 buffer of 256 bytes, length byte first.

// Font of the current port; 0 system font, -1 small dialog font.
HOST_ROUTINE(0x290001, HostTextSetFont, void(i16 font));
// Text size of the current port.
HOST_ROUTINE(0x290002, HostTextSetSize, void(i16 size));
// Text face bits of the current port.
HOST_ROUTINE(0x290003, HostTextSetStyle, void(i16 face));
// Text transfer mode: 0 copy, 1 normal, 49 dimmed.
HOST_ROUTINE(0x290004, HostTextSetMode, void(i16 mode));
// Name of a font number, empty when unknown.
HOST_ROUTINE(0x290005, HostFontGetName, void(i16 font, u8* name));
// Number of a font name; 0 when unknown.
HOST_ROUTINE(0x290006, HostFontGetNumber, void(PString name, i16* number));
// Width in pixels in the current port's font.
HOST_ROUTINE(0x290007, HostTextStringWidth, i16(PString text));
HOST_ROUTINE(0x290008, HostTextDrawString, void(PString text));
// Draws wrapped text in the current font and mode; 0 left, 1 centred, -1 right.
HOST_ROUTINE(0x290009, HostTextDrawInBox,
             void(const void* characters, i32 length, const Rect* box, i16 justification));
// Whether both texts are the same; byte by byte, last two arguments ignored.
HOST_ROUTINE(0x29000A, HostTextEqual, Bool8(PString a, PString b, u8 reserved1, u8 reserved2));
// Above 0 when a sorts behind b, below 0 before, 0 only when identical. Without regard to case
// first, then byte by byte, last two arguments ignored; a consistent order, as the list sorts
// repeat until no swap happens.
HOST_ROUTINE(0x29000B, HostTextOrder, i16(PString a, PString b, u8 reserved1, u8 reserved2));
// Signed decimal.
HOST_ROUTINE(0x29000C, HostTextFromNumber, void(i32 number, u8* text));
// Leading signed decimal after spaces; 0 for an empty or bad text, held to the i32 range.
HOST_ROUTINE(0x29000D, HostTextToNumber, void(PString text, i32* number));
// Turns a zero-terminated text into a length-prefixed one in the same buffer (at most 255
// characters) and answers that address.
HOST_ROUTINE(0x29000E, HostTextToLengthPrefixed, u8*(char* text));
// Replaces the first match of the pattern and resizes the handle.
HOST_ROUTINE(0x29000F, HostTextReplaceInHandle,
             Status(Handle text, i32 start, const void* pattern, i32 patternLength,
                    const void* replacement, i32 length));
// Zero-fills the format and answers 0.
HOST_ROUTINE(0x290010, HostTextMakeNumberFormat,
             Status(PString pattern, const NumberParts* parts, NumberFormat* format));
// Host seconds for the two routines below; since 1 January 1970, unknown fields count as their
// lowest value.
HOST_ROUTINE(0x290011, HostDateToSeconds, void(const DateRecord* date, u32* seconds));
// The date in the user's form; year-month-day in digits, form ignored.
HOST_ROUTINE(0x290012, HostTextFromDate, void(u32 seconds, i16 form, u8* text));
// The time of day in the user's form; hour:minute:second.
HOST_ROUTINE(0x290013, HostTextFromTime, void(u32 seconds, i16 form, u8* text));
