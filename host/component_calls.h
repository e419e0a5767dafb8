#pragma once

#include "host/component_call.h"

// Calls that any component may answer. A callee that lacks the selector answers
// kSelectorUnsupported.

// What selector -11 tells, and an entry of the list that the property 'pnfo' 'list' answers. Types:
// 'bool' u8, 'long' i32, 'ui32', 'ui64', 'doub' f64, 'code' FourCC, 'hndl' Handle, 'moov' Movie,
// 'trak' Track, 'snds' SoundDescHandle, 'asbd' StreamFormatRecord, 'aclo' ChannelLayoutRecord,
// 'opaq' and others: bytes. Keelwork: 'cfst' string, 'cfar' and 'cfma' array, 'cfdt' data, 'cfdr'
// property list. Values in a row: 'u32#', 'cod#' FourCC, 'alt#' layout tags, 'avr#' AudioRateRange.
struct Property {
  enum Flag : u32 {
    kSettableLater = 0x1,
    kSettable = 0x2,
    kReadableLater = 0x4,
    kReadable = 0x8,
    kCallerReleases = 0x20,
    kKeelworkObject = 0x40,
    kAnnounced = 0x100,  // to listeners
    kReadWrite = kReadable | kSettable,
  };

  FourCC propertyClass, id, type;
  u32 size, flags;
};
static_assert(sizeof(Property) == 20);

// The callee's version, two 16-bit numbers.
COMPONENT_CALL(-4, CallComponentVersion, ComponentResult(Instance callee));
// Above 0 when the callee answers that selector, else 0; 0x80008001 or 0x80008002 when it gives no
// answer. Components that stand on another instance may answer for that one too.
COMPONENT_CALL(-3, CallComponentCanDo, ComponentResult(Instance callee, i16 selector));
// From now on the callee sends the calls that it makes of itself to the target, such as 512 to 518
// of the base image codec. A callee without the selector answers 0x80008002, which callers ignore.
COMPONENT_CALL(-6, CallComponentSetTarget, ComponentResult(Instance callee, Instance target));
// Type, size and flags of a property. -2195 for an unknown class or id; each out pointer may be 0.
COMPONENT_CALL(-11, CallComponentGetPropertyInfo,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, FourCC* type,
                               u32* size, u32* flags));
// Reads a property. A handle or object that it answers belongs to the caller; sizeUsed may be 0.
// -8971 = not there.
COMPONENT_CALL(-12, CallComponentGetProperty,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, u32 bufferSize,
                               void* value, u32* sizeUsed));
// Sets a property; handles are copied.
COMPONENT_CALL(-13, CallComponentSetProperty,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, u32 size,
                               const void* value));
