#pragma once

#include "host/audio_converters.h"
#include "host/component_call.h"

struct AudioTimeStamp {
  f64 sampleTime;
  u8 reserved[48];
  u32 flags, reserved2;
};  // 64 bytes on every build; place of flags 0 and 1 are both accepted
using AudioMixerInputProc =
    AudioStatus (*)(void* refCon, u32* actionFlags, const AudioTimeStamp* time, u32 bus, u32 frames,
                    SoundBufferList* data);  // data has one buffer a channel of the input format;
                                             // the callback sets byteSize and data
struct AudioMixerInputRecord {
  AudioMixerInputProc proc;
  void* refCon;
};  // 8 bytes
using AudioMixerPropertyProc = AudioStatus (*)(void* refCon, Instance mixer, u32 property,
                                               u32 scope, u32 element);

// Matrix mixer = component 'aumx' 'mxmx' 'brnl', provided by the host. Scopes 0 global, 1 input, 2
// output; element 0. Properties: 8 StreamFormatRecord, 11 u32 element count, 14 u32 most frames a
// render (4096 at first), 22 u32 (only listened to, never changes), 23 AudioMixerInputRecord.

// Levels are parameter 0, scope 0. Element 0xFFFFFFFF master, in << 16 | 0xFFFF an input,
// 0xFFFF0000 | out an output, in << 16 | out a crosspoint.

// Also reached by StdAudio's classes 'imix', 'omix', 'gmix' with any id: an unknown one -2195.
COMPONENT_CALL(1, CallAudioMixerSetProperty,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element,
                               const void* value, u32 size));
// Size and writability of a property.
COMPONENT_CALL(2, CallAudioMixerGetPropertyInfo,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element, u32* size,
                               Bool8* writable));
// Size in room, out bytes; a failure leaves value and size alone.
COMPONENT_CALL(3, CallAudioMixerGetProperty,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element, void* value,
                               u32* size));
// After formats, counts, input callback and slice size; again after each Uninitialize. Levels are
// kept; new ones start at 0.0.
COMPONENT_CALL(4, CallAudioMixerInitialize, ComponentResult(Instance mixer));
// Makes property 14 settable again; the caller initialises and sets all levels again afterwards.
COMPONENT_CALL(5, CallAudioMixerUninitialize, ComponentResult(Instance mixer));
// Sets a level; offset 0.
COMPONENT_CALL(6, CallAudioMixerSetParameter,
               ComponentResult(Instance mixer, u32 parameter, u32 scope, u32 element, f32 value,
                               u32 offset));
// Current level; asked for a crosspoint whose 'mmap' level is -1.0.
COMPONENT_CALL(7, CallAudioMixerGetParameter,
               ComponentResult(Instance mixer, u32 parameter, u32 scope, u32 element, f32* level));
// Pulls the same number of frames through the input callback inside this call and writes output[j]
// = master x out(j) x sum of in(i) x crosspoint(i, j) x input[i]. A buffer whose data is 0 gets
// memory of the mixer, valid until the next render; byteSize is updated.
COMPONENT_CALL(8, CallAudioMixerRender,
               ComponentResult(Instance mixer, u32* actionFlags, const AudioTimeStamp* time,
                               u32 bus, u32 frames, SoundBufferList* output));
// Drops buffered history, keeps formats and levels; scope 0, element 0.
COMPONENT_CALL(9, CallAudioMixerReset, ComponentResult(Instance mixer, u32 scope, u32 element));
// Proc is called when the property changes; its result is ignored.
COMPONENT_CALL(10, CallAudioMixerAddPropertyCallback,
               ComponentResult(Instance mixer, u32 property, AudioMixerPropertyProc proc,
                               void* refCon));
// 'pakf' answers the format's frames per packet (4 bytes); asked only when the output format names
// none and an encoder could be opened.
COMPONENT_CALL(201, CallAudioEncoderGetProperty,
               ComponentResult(Instance encoder, FourCC id, u32* size, void* value));
