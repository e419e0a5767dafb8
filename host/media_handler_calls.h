#pragma once

#include "host/component_call.h"
#include "host/drawing.h"
#include "host/media.h"
#include "host/runtime_services.h"

#pragma pack(push, 2)
struct TimecodeDefinition {  // 14 bytes on every build
  enum Flag : i32 { kDropFrame = 1, kWrapsAt24Hours = 2, kAllowsNegative = 4, kCounter = 8 };

  i32 flags, timeScale, frameDuration;
  u8 framesPerSecond, pad;
};
// A sample description. The name of its source may follow, as big-endian user data. A sample is the
// number of its first frame, as a big-endian u32, or u64 for selectors 268 and 269.
struct TimecodeSampleDesc {  // 34 bytes on every build
  u32 size;
  FourCC format;
  u8 reserved[12];
  TimecodeDefinition definition;
};
// A counter is one native u32 instead.
struct TimecodeRecord {  // 4 bytes on every build
  enum MinutesFlag : u8 { kNegative = 0x80 };

  u8 hours, minutes, seconds, frames;
};
struct TimecodeTime64 {  // 24 bytes on every build
  u16 zero, one;
  u32 zero2;
  u32 formatType;
  u32 one2;
  i16 hours, minutes, seconds, frames;
};
struct TimecodeDisplaySettings {  // 20 bytes on every build
  i16 font, face, size;
  u16 pad;
  RGBColour foreground, background;
};
#pragma pack(pop)

// ---- Any media handler ----

enum HandlerCapabilities : i32 {
  kHandlerShown = 0x91,
  kHandlerHidden = 0x20,
  kHandlerVisibilityMask = kHandlerShown | kHandlerHidden,
};

// The host tells a handler that it has opened which media it is for.
COMPONENT_CALL(1281, CallMediaHandlerInitialize,
               ComponentResult(Instance handler, const MediaHandlerInit* init));
// Whether the media can be seen ('eyes': 'vide', 'text', 'clcp', 'sbtl') or heard ('ears', 'earx':
// 'soun'), or is of a type. Has is preset to 0, and is also read after an error.
COMPONENT_CALL(1296, CallMediaHandlerHasCharacteristic,
               ComponentResult(Instance handler, FourCC characteristic, Bool8* has));
// The volume at the movie's current time, 0x100 = full. After an error the track's volume counts.
COMPONENT_CALL(1297, CallMediaHandlerGetVolume, ComponentResult(Instance handler, i16* volume));
// -128 left to 128 right; 0 after an error.
COMPONENT_CALL(1298, CallMediaHandlerGetBalance, ComponentResult(Instance handler, i16* balance));
// The balance at the movie's current time.
COMPONENT_CALL(1299, CallMediaHandlerGetStereoBalance,
               ComponentResult(Instance handler, i16* balance));
// Replaces the capability bits under the mask.
COMPONENT_CALL(1282, CallMediaHandlerSetFlags, ComponentResult(Instance base, i32 flags, i32 mask));

enum HandlerDrawFlag : i32 { kHandlerDidDraw = 1, kHandlerMustDraw = 8 };
// Draws the track into the current port, unless it stands there already and need not be.
COMPONENT_CALL(1283, CallMediaHandlerDraw,
               ComponentResult(Instance handler, i32 mediaTime, i32 flags, i32* done,
                               void* unused));
// Takes the handler's settings from the atom that a file has for them.
COMPONENT_CALL(1284, CallMediaHandlerReadAtom, ComponentResult(Instance handler, Handle atom));
// Makes that atom.
COMPONENT_CALL(1285, CallMediaHandlerWriteAtom, ComponentResult(Instance handler, Handle atom));
// Whether the movie is active.
COMPONENT_CALL(1286, CallMediaHandlerSetActive, ComponentResult(Instance handler, Bool8 active));
// The movie's rate.
COMPONENT_CALL(1287, CallMediaHandlerSetRate, ComponentResult(Instance handler, Fixed rate));
// The track's size.
COMPONENT_CALL(1293, CallMediaHandlerSetSize,
               ComponentResult(Instance handler, Fixed width, Fixed height));
// The matrix through which the track is drawn, the movie's included.
COMPONENT_CALL(1295, CallMediaHandlerSetMatrix,
               ComponentResult(Instance handler, const Matrix* matrix));
// Turns what follows the common header of a description into native order, in place.
COMPONENT_CALL(1342, CallMediaHandlerDescriptionToNative,
               ComponentResult(Instance handler, Handle description));
// The reverse.
COMPONENT_CALL(1343, CallMediaHandlerDescriptionToStored,
               ComponentResult(Instance handler, Handle description));
// Through which the handler says whether it needs time.
COMPONENT_CALL(1389, CallMediaHandlerSetSchedulingObject,
               ComponentResult(Instance handler, SchedulingObject object));

// ---- The timecode handler ----

// To the handler, or to the instance that stands on it.

// The timecode at the movie's current time; each pointer may be 0. -2015 when the media has no such
// time.
COMPONENT_CALL(257, CallTimeCodeGetCurrent,
               ComponentResult(Instance target, i32* frame, TimecodeDefinition* definition,
                               TimecodeRecord* record, UserData* sourceName));
// The same at a time of the media.
COMPONENT_CALL(258, CallTimeCodeGetAtTime,
               ComponentResult(Instance target, i32 mediaTime, i32* frame,
                               TimecodeDefinition* definition, TimecodeRecord* record,
                               UserData* sourceName));
// The timecode as 12 characters, or the counter, in a 256-byte length-prefixed buffer.
COMPONENT_CALL(259, CallTimeCodeToText,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeRecord* record, u8* text));
// The frame number of a timecode or counter.
COMPONENT_CALL(260, CallTimeCodeTimeCodeToFrame,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeRecord* record, i32* frame));
// The reverse.
COMPONENT_CALL(261, CallTimeCodeFrameToTimeCode,
               ComponentResult(Instance target, i32 frame, const TimecodeDefinition* definition,
                               TimecodeRecord* record));
// The source name of a sample description as new user data; 0 when it has none.
COMPONENT_CALL(262, CallTimeCodeGetSourceReference,
               ComponentResult(Instance target, Handle description, UserData* name));
// Stores a source name in a description, in place of any that it had.
COMPONENT_CALL(263, CallTimeCodeSetSourceReference,
               ComponentResult(Instance target, Handle description, UserData name));
// Changes the flags under the mask; 1 = the timecode is shown.
COMPONENT_CALL(264, CallTimeCodeSetFlags, ComponentResult(Instance target, i32 flags, i32 mask));
// Sets how the timecode is shown; 0 = the defaults.
COMPONENT_CALL(266, CallTimeCodeSetDisplaySettings,
               ComponentResult(Instance target, const TimecodeDisplaySettings* settings));
// The frame number at the movie's current time in 64 bits.
COMPONENT_CALL(268, CallTimeCodeGetCurrent64,
               ComponentResult(Instance target, i64* frame, TimecodeDefinition* definition));
// The same at a time of the media; -2015 for a negative one.
COMPONENT_CALL(269, CallTimeCodeGetCounter64AtTime,
               ComponentResult(Instance target, const i64* mediaTime, i64* frame,
                               TimecodeDefinition* definition));
// The text of a timecode, released by the caller.
COMPONENT_CALL(270, CallTimeCodeTimeCode64ToString,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeTime64* time, KWString* string));
// The same of a counter.
COMPONENT_CALL(271, CallTimeCodeCounter64ToString,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const i64* counter, KWString* string));
// The first frame of a counter; -50 unless it is one.
COMPONENT_CALL(273, CallTimeCodeCounter64ToFrame,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const i64* counter, i64* frame));
// The frame number of a timecode; -50 for a counter, or for a format type that does not go with the
// frames a second.
COMPONENT_CALL(272, CallTimeCodeTimeCode64ToFrame,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeTime64* time, i64* frame));
// The timecode of a frame number; -50 for a counter. formatType stays as it was for rates without
// one, so preset the record.
COMPONENT_CALL(274, CallTimeCodeFrameToTimeCode64,
               ComponentResult(Instance target, const i64* frame,
                               const TimecodeDefinition* definition, TimecodeTime64* time));
// The counter of a frame number: frame / frames a second; -50 unless it is a counter.
COMPONENT_CALL(275, CallTimeCodeFrameToCounter64,
               ComponentResult(Instance target, const i64* frame,
                               const TimecodeDefinition* definition, i64* counter));
