#pragma once

#include "host/audio_converters.h"
#include "host/component_call.h"

struct AudioTimeStamp {  // 64 bytes on every build
  f64 sampleTime;
  u8 reserved[48];
  u32 flags, reserved2;
};
// Gives input: data has a buffer for each channel, of which it sets byteSize and data.
using AudioMixerInputProc = AudioStatus (*)(void* refCon, u32* actionFlags,
                                            const AudioTimeStamp* time, u32 bus, u32 frames,
                                            SoundBufferList* data);
struct AudioMixerInputRecord {  // 8 bytes
  AudioMixerInputProc proc;
  void* refCon;
};
using AudioMixerPropertyProc = AudioStatus (*)(void* refCon, Instance mixer, u32 property,
                                               u32 scope, u32 element);

// To the matrix mixer, the host's component 'aumx' 'mxmx' 'brnl'. The element of a property is 0.
enum MixerScope : u32 { kMixerGlobal = 0, kMixerInput = 1, kMixerOutput = 2 };
enum MixerProperty : u32 {
  kMixerFormat = 8,         // StreamFormatRecord of input or output, a canonical one
  kMixerElementCount = 11,  // u32
  kMixerSliceFrames = 14,   // u32: the most frames a render, 4096 at first
  kMixerRenderError = 22,   // u32, to listen to
  kMixerInputProc = 23,     // AudioMixerInputRecord
};

// Levels are one parameter of the global scope. Its element names the point where an input and an
// output cross; with kAllChannels for one of them the other as a whole, for both the master.
constexpr u32 kMixerLevel = 0;
constexpr u32 kAllChannels = 0xFFFF;
constexpr u32 MixerElement(u32 input, u32 output) { return input << 16 | output; }

// Sets a property; -2195 for an unknown one.
COMPONENT_CALL(1, CallAudioMixerSetProperty,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element,
                               const void* value, u32 size));
// Size of a property, and whether it can be set.
COMPONENT_CALL(2, CallAudioMixerGetPropertyInfo,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element, u32* size,
                               Bool8* writable));
// Reads a property; size is the room, and becomes the number of bytes.
COMPONENT_CALL(3, CallAudioMixerGetProperty,
               ComponentResult(Instance mixer, u32 property, u32 scope, u32 element, void* value,
                               u32* size));
// Makes the mixer ready, after its formats, elements and input are set. Levels stay; new ones are
// 0.
COMPONENT_CALL(4, CallAudioMixerInitialize, ComponentResult(Instance mixer));
// Lets the properties be changed again, until the next CallAudioMixerInitialize.
COMPONENT_CALL(5, CallAudioMixerUninitialize, ComponentResult(Instance mixer));
// Sets a level; offset is 0.
COMPONENT_CALL(6, CallAudioMixerSetParameter,
               ComponentResult(Instance mixer, u32 parameter, u32 scope, u32 element, f32 value,
                               u32 offset));
// The current level.
COMPONENT_CALL(7, CallAudioMixerGetParameter,
               ComponentResult(Instance mixer, u32 parameter, u32 scope, u32 element, f32* level));
// Mixes frames of input, which it gets through the callback: output[j] = master x out(j) x the sum
// of in(i) x crosspoint(i, j) x input[i]. A buffer whose data is 0 gets memory of the mixer's, good
// until the next call.
COMPONENT_CALL(8, CallAudioMixerRender,
               ComponentResult(Instance mixer, u32* actionFlags, const AudioTimeStamp* time,
                               u32 bus, u32 frames, SoundBufferList* output));
// Drops what is held of the sound; formats and levels stay.
COMPONENT_CALL(9, CallAudioMixerReset, ComponentResult(Instance mixer, u32 scope, u32 element));
// Calls the procedure whenever the property changes.
COMPONENT_CALL(10, CallAudioMixerAddPropertyCallback,
               ComponentResult(Instance mixer, u32 property, AudioMixerPropertyProc proc,
                               void* refCon));
// To an audio encoder ('aenc'). 'pakf' answers the frames a packet, 4 bytes.
COMPONENT_CALL(201, CallAudioEncoderGetProperty,
               ComponentResult(Instance encoder, FourCC id, u32* size, void* value));
