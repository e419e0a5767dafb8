#pragma once

#include "host/component_call.h"

// Calls that any component may answer. A callee that lacks the selector answers
// kSelectorUnsupported.

// The callee's version, two 16-bit numbers.
COMPONENT_CALL(-4, CallComponentVersion, ComponentResult(Instance callee));
// Above 0 = answers that selector, 0 = does not, 0x80008001 or 0x80008002 = the callee gives no
// answer. StdC and StdVideo ask plain Component numbers for 11 and 46; delegating components return
// their delegate's answer for selectors they do not serve.
COMPONENT_CALL(-3, CallComponentCanDo, ComponentResult(Instance callee, i16 selector));
// From now on the callee sends the calls it makes of "itself" to target; the base image codec sends
// 512 to 518 there, the base media handler its own selectors; StdC reads the target's subtype
// ('vide' turns its video-only types on). Callers ignore the result; a callee without -6 answers
// 0x80008002.
COMPONENT_CALL(-6, CallComponentSetTarget, ComponentResult(Instance callee, Instance target));
// Each out pointer may be 0. Flags: 2 settable, 8 readable now, 0x100 can be listened to; -2195
// unknown class or id. Components ask themselves through the host before every get and set.
COMPONENT_CALL(-11, CallComponentGetPropertyInfo,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, FourCC* type,
                               u32* size, u32* flags));
// SizeUsed may be 0; -8971 = not available. A handle or KW object answered belongs to the caller.
COMPONENT_CALL(-12, CallComponentGetProperty,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, u32 bufferSize,
                               void* value, u32* sizeUsed));
// The callee copies handles given to it.
COMPONENT_CALL(-13, CallComponentSetProperty,
               ComponentResult(Instance callee, FourCC propertyClass, FourCC id, u32 size,
                               const void* value));
