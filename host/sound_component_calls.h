#pragma once

#include "host/component_call.h"
#include "host/sound.h"

// Types of information: 'cmfa' PacketFormatInfo, 'wave' and 'evaw' a chain of settings, 'optd' u16
// (non-zero = there is an options dialog), 'flap', 'cprt' u32 input rate, 'cpct' u32 channel count,
// 'crtl' SoundRateList, 'cort' u32 output rate, 'cvbr', 'dcfg'. Clients pass source id 0;
// components hand it on as it came.

#pragma pack(push, 2)
// The input rates that a compressor takes: unsigned 16.16 in a new Handle, which the caller
// releases, or none for any.
struct SoundRateList {  // 6 bytes
  i16 count;
  Handle rates;
};
#pragma pack(pop)

// Puts the source behind the component.
COMPONENT_CALL(2, CallSoundComponentSetSource,
               ComponentResult(Instance component, u32 sourceId, Instance source));
// Delivers sound: the address of the callee's own record. The caller moves its buffer on and lowers
// its sampleCount, and pulls again when that is 0. No samples = nothing now; record or buffer 0 =
// the end.
COMPONENT_CALL(4, CallSoundComponentGetSourceData,
               ComponentResult(Instance component, SoundBufferRecord** record));
// Sets the format to deliver; -50 refuses it, with the callee's own record in *actual.
COMPONENT_CALL(5, CallSoundComponentSetOutput,
               ComponentResult(Instance component, const SoundBufferRecord* requested,
                               SoundBufferRecord** actual));
// Adds an input to the mixer.
COMPONENT_CALL(257, CallSoundComponentAddSource,
               ComponentResult(Instance component, u32* sourceId));
// Takes it out again.
COMPONENT_CALL(258, CallSoundComponentRemoveSource,
               ComponentResult(Instance component, u32 sourceId));
// Reads information; for 'wave' and 'evaw' a new Handle, or 0, that the caller releases. What the
// component does not know goes to its source; -231 without one.
COMPONENT_CALL(259, CallSoundComponentGetInfo,
               ComponentResult(Instance sound, u32 sourceId, FourCC type, void* value));
// Sets information from its address. For 'cvbr' (1) and 'optd' (0 = run the options dialog) the
// number itself is cast to the pointer.
COMPONENT_CALL(260, CallSoundComponentSetInfo,
               ComponentResult(Instance sound, u32 sourceId, FourCC type, const void* value));
// Stops the source; both values are handed on unchanged.
COMPONENT_CALL(262, CallSoundComponentStopSource,
               ComponentResult(Instance sound, i16 value, u32 value2));
// Starts or restarts a source. The record stays in use: when its sampleCount is 0 the mixer calls
// moreData, or completion when that is 0.
COMPONENT_CALL(264, CallSoundComponentStartSource,
               ComponentResult(Instance component, u32 sourceId, SoundParameterRecord* parameters,
                               u32 flags));
