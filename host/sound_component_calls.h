#pragma once

#include "host/component_call.h"
#include "host/sound.h"

// Information types: 'cmfa' PacketFormatInfo (20 bytes, size word preset to 20), 'wave' or 'evaw'
// atom chain, 'optd' (get: u16, non-zero = has an options dialog), 'flap', 'cprt' u32 16.16 input
// rate, 'cpct' u32 channel count, 'crtl' {i16 count, Handle rates} packed, 'cort' u32 output rate,
// 'cvbr', 'dcfg'. Source id 0 from clients; components forward it as it came.

// Puts the source behind the component.
COMPONENT_CALL(2, CallSoundComponentSetSource,
               ComponentResult(Instance component, u32 sourceId, Instance source));
// Address of a record that the callee owns; the caller advances its buffer and lowers its
// sampleCount in place until it pulls again. 0 frames = no data now; 0 record or 0 buffer = the
// end.
COMPONENT_CALL(4, CallSoundComponentGetSourceData,
               ComponentResult(Instance component, SoundBufferRecord** record));
// Output format to deliver; a refusal is -50 with *actual = the callee's own record.
COMPONENT_CALL(5, CallSoundComponentSetOutput,
               ComponentResult(Instance component, const SoundBufferRecord* requested,
                               SoundBufferRecord** actual));
// Adds an input to the mixer.
COMPONENT_CALL(257, CallSoundComponentAddSource,
               ComponentResult(Instance component, u32* sourceId));
// Undoes it.
COMPONENT_CALL(258, CallSoundComponentRemoveSource,
               ComponentResult(Instance component, u32 sourceId));
// Fills value; 'wave' and 'evaw' put a new Handle (or 0) there that the caller releases; unknown
// types go to the component's source, -231 without one.
COMPONENT_CALL(259, CallSoundComponentGetInfo,
               ComponentResult(Instance sound, u32 sourceId, FourCC type, void* value));
// Value points to the data ('wave' and 'evaw': to the chain's first byte, the handle locked); for
// 'cvbr' (1) and 'optd' (0 = run the options dialog) the number itself is cast to the pointer.
COMPONENT_CALL(260, CallSoundComponentSetInfo,
               ComponentResult(Instance sound, u32 sourceId, FourCC type, const void* value));
// Stops the source; both values are forwarded unchanged, the result is returned.
COMPONENT_CALL(262, CallSoundComponentStopSource,
               ComponentResult(Instance sound, i16 value, u32 value2));
// Starts or restarts a source. The record stays in use: when its sampleCount is 0 the mixer calls
// moreData, or completion when that is 0.
COMPONENT_CALL(264, CallSoundComponentStartSource,
               ComponentResult(Instance component, u32 sourceId, SoundParameterRecord* parameters,
                               u32 flags));
