#pragma once

#include "host/component_call.h"
#include "host/drawing.h"
#include "host/movies.h"

#pragma pack(push, 2)
struct TimecodeDefinition {
  i32 flags, timeScale, frameDuration;
  u8 framesPerSecond, pad;
};  // 14 bytes on every build; flags 1 drop-frame, 2 wrap at 24 hours, 4 negative times, 8 counter
struct TimecodeRecord {
  u8 hours, minutes, seconds, frames;
};  // 4 bytes on every build; minutes bit 7 = negative; in counter mode one native u32
struct TimecodeTime64 {
  u16 zero, one;
  u32 zero2;
  u32 formatType;
  u32 one2;
  i16 hours, minutes, seconds, frames;
};  // 24 bytes on every build
struct TimecodeDisplaySettings {
  i16 font, face, size;
  u16 pad;
  RGBColour foreground, background;
};  // 20 bytes on every build
#pragma pack(pop)

// Target = the instance that targets the handler, or the handler itself.

// 'eyes' for 'vide', 'text', 'clcp', 'sbtl'; 'ears' and 'earx' for 'soun'; the media's own type
// code also counts; 'noti' never. Callers preset the byte to 0 and read it also after an error.
COMPONENT_CALL(1296, CallMediaHandlerHasCharacteristic,
               ComponentResult(Instance handler, FourCC characteristic, Bool8* has));
// Volume at the movie's current time, 0x100 = full; on an error the caller keeps the track's
// volume.
COMPONENT_CALL(1297, CallMediaHandlerGetVolume, ComponentResult(Instance handler, i16* volume));
// -128 left to 128 right; an error counts as 0.
COMPONENT_CALL(1298, CallMediaHandlerGetBalance, ComponentResult(Instance handler, i16* balance));
// Balance at the movie's current time.
COMPONENT_CALL(1299, CallMediaHandlerGetStereoBalance,
               ComponentResult(Instance handler, i16* balance));
// Replaces the capability bits under mask: (0x91, 0xB1) when the display bit turns on, (0x20, 0xB1)
// when it turns off.
COMPONENT_CALL(1282, CallMediaHandlerSetFlags, ComponentResult(Instance base, i32 flags, i32 mask));
// Timecode at the movie's current time; each pointer may be 0; -2015 when that time maps to no
// media time.
COMPONENT_CALL(257, CallTimeCodeGetCurrent,
               ComponentResult(Instance target, i32* frame, TimecodeDefinition* definition,
                               TimecodeRecord* record, UserData* sourceName));
// The same at a media time; each pointer may be 0; -2015 for a negative time.
COMPONENT_CALL(258, CallTimeCodeGetAtTime,
               ComponentResult(Instance target, i32 mediaTime, i32* frame,
                               TimecodeDefinition* definition, TimecodeRecord* record,
                               UserData* sourceName));
// 12 characters or the counter into a 256-byte length-prefixed buffer.
COMPONENT_CALL(259, CallTimeCodeToText,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeRecord* record, u8* text));
// Source name of a description as new user data, 0 when it has none; -50 for a null handle.
COMPONENT_CALL(262, CallTimeCodeGetSourceReference,
               ComponentResult(Instance target, Handle description, UserData* name));
// 0 stores the defaults; sent once by open.
COMPONENT_CALL(266, CallTimeCodeSetDisplaySettings,
               ComponentResult(Instance target, const TimecodeDisplaySettings* settings));
// 64-bit frame number at the movie's current time.
COMPONENT_CALL(268, CallTimeCodeGetCurrent64,
               ComponentResult(Instance target, i64* frame, TimecodeDefinition* definition));
// 64-bit frame number at a media time; out pointers may be 0; -2015 for a negative time.
COMPONENT_CALL(269, CallTimeCodeGetCounter64AtTime,
               ComponentResult(Instance target, const i64* mediaTime, i64* frame,
                               TimecodeDefinition* definition));
// -50 in counter mode or for a format type that disagrees with the frames per second.
COMPONENT_CALL(272, CallTimeCodeTimeCode64ToFrame,
               ComponentResult(Instance target, const TimecodeDefinition* definition,
                               const TimecodeTime64* time, i64* frame));
// -50 in counter mode; leaves formatType as the caller had it for rates without a type, so preset
// the record.
COMPONENT_CALL(274, CallTimeCodeFrameToTimeCode64,
               ComponentResult(Instance target, const i64* frame,
                               const TimecodeDefinition* definition, TimecodeTime64* time));
// Counter = frame / frames per second; -50 unless in counter mode.
COMPONENT_CALL(275, CallTimeCodeFrameToCounter64,
               ComponentResult(Instance target, const i64* frame,
                               const TimecodeDefinition* definition, i64* counter));
