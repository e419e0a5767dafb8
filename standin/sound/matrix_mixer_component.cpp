/*
 * Mixes the channels of one planar f32 input into those of one output, by a matrix of levels that
 * the client sets. Formats and slice size are set first, then the mixer is initialized, and then
 * Render pulls input from the client's callback, mixes it and delivers the planes. The property
 * calls share PropertyOf, which decides what exists and how large it is. A change of a level or
 * format drops the prepared mix, and the next Render builds it again.
 */
#include <map>

#include "host/audio_mixer_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/sound/buffer_lists.h"
#include "standin/sound/chain/channel_mix.h"
#include "standin/sound/property_answer.h"
#include "standin/sound/stream_format.h"

// 'aumx' 'mxmx': the mix of a chain as a component, between two canonical formats. It has one bus
// on either side, and holds no sound from one render to the next.

namespace {

constexpr u32 kBusCount = 1;

struct Listener {
  u32 property;
  AudioMixerPropertyProc proc;
  void* refCon;
};

// The formats and the slice size are fixed while isInitialized is set; levels, source and
// listeners may change at that time too.
struct Mixer {
  Instance self;
  StreamFormatRecord input = CanonicalFormat(44100, 2), output = input;
  u32 sliceFrames = 4096;
  AudioMixerInputRecord source{};
  std::vector<Listener> listeners;
  bool isInitialized = false;

  std::map<u32, f32> levels;      // by element; those that were never set are 0
  std::optional<ChannelMix> mix;  // made of them at the next render
  EmptyBufferList given;
  std::vector<const f32*> planes;
  // The output planes one after another. A client that brings no memory gets pointers into this,
  // good until the next render at most.
  std::vector<f32> mixed;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Mixer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Mixer* mixer, Instance) { return FreeInstanceRecord(mixer); }

// ---- Properties ----

StreamFormatRecord& FormatOf(Mixer& mixer, u32 scope) {
  return scope == kMixerInput ? mixer.input : mixer.output;
}

// Also the gate for setting: SetProperty and GetPropertyInfo take the existence and the size of a
// property from this answer.
MaybeAnswer PropertyOf(Mixer& mixer, u32 property, u32 scope, u32 element) {
  if (scope > kMixerOutput || element != 0) return std::nullopt;
  switch (property) {
    case kMixerFormat:
      return PropertyAnswer::Of(FormatOf(mixer, scope));
    case kMixerElementCount:
      return PropertyAnswer::Of(kBusCount);
    case kMixerSliceFrames:
      return PropertyAnswer::Of(mixer.sliceFrames);
    case kMixerRenderError:
      return PropertyAnswer::Of<u32>(0);
    case kMixerInputProc:
      return PropertyAnswer::Of(mixer.source);
    default:
      return std::nullopt;
  }
}

// The value is as large as the property.
Status Store(Mixer& mixer, u32 property, u32 scope, std::span<const u8> value) {
  if (property == kMixerRenderError) return kPropertyNotSettable;
  if (property == kMixerInputProc) {
    mixer.source = *ValueIn<AudioMixerInputRecord>(value);
    return kSuccess;
  }
  // The source can be replaced between renders. What follows is fixed until the mixer is
  // uninitialized.
  if (mixer.isInitialized) return kPropertyNotReady;
  if (property == kMixerElementCount)
    return ValueIn<u32>(value) == kBusCount ? kSuccess : kBadParameter;
  if (property == kMixerSliceFrames) {
    mixer.sliceFrames = *ValueIn<u32>(value);
    return kSuccess;
  }
  const StreamFormatRecord format = *ValueIn<StreamFormatRecord>(value);
  if (!IsCanonical(format) || !AreUsableChannels(format.channelsPerFrame)) return kBadSoundFormat;
  FormatOf(mixer, scope) = format;
  // The matrix has the dimensions of both formats. The levels themselves stay.
  mixer.mix.reset();
  return kSuccess;
}

ComponentResult SetProperty(Mixer* mixer, u32 property, u32 scope, u32 element, const void* value,
                            u32 size) {
  const MaybeAnswer old = PropertyOf(*mixer, property, scope, element);
  if (!old) return kPropertyUnknown;
  if (!value || size < old->Size()) return kPropertySizeWrong;
  if (const Status status = Store(*mixer, property, scope, GivenBytes(value, size))) return status;
  // Listeners are called after the value is stored, and their results are ignored. The loop runs
  // over a copy, as a listener may add another and so move the vector's memory.
  for (const Listener& listener : std::vector(mixer->listeners))
    if (listener.property == property)
      listener.proc(listener.refCon, mixer->self, property, scope, element);
  return kSuccess;
}

ComponentResult GetPropertyInfo(Mixer* mixer, u32 property, u32 scope, u32 element, u32* size,
                                Bool8* writable) {
  const MaybeAnswer answer = PropertyOf(*mixer, property, scope, element);
  if (!answer) return kPropertyUnknown;
  if (size) *size = answer->Size();
  if (writable) *writable = property != kMixerRenderError;
  return kSuccess;
}

ComponentResult GetProperty(Mixer* mixer, u32 property, u32 scope, u32 element, void* value,
                            u32* size) {
  if (!size) return kBadParameter;
  return ReadAnswer(PropertyOf(*mixer, property, scope, element), *size, value, size);
}

ComponentResult AddPropertyCallback(Mixer* mixer, u32 property, AudioMixerPropertyProc proc,
                                    void* refCon) {
  if (!proc) return kBadParameter;
  mixer->listeners.push_back({property, proc, refCon});
  return kSuccess;
}

// Serves selectors 4 and 5. It touches nothing else, so levels and source survive an uninitialize.
template <bool isInitialized>
ComponentResult SetInitialized(Mixer* mixer) {
  mixer->isInitialized = isInitialized;
  return kSuccess;
}

// ---- Levels ----

bool NamesLevel(const Mixer& mixer, u32 parameter, u32 scope, u32 element) {
  // The upper half of an element is the input and the lower half the output: 0x7F0000 names input
  // 127 and output 0. With kAllChannels in one half it names the level of a whole input or output,
  // and in both that of the entire mix.
  const u32 input = element >> 16, output = element & kAllChannels;
  return parameter == kMixerLevel && scope == kMixerGlobal &&
         (input == kAllChannels || input < mixer.input.channelsPerFrame) &&
         (output == kAllChannels || output < mixer.output.channelsPerFrame);
}

// An unset level is 0, so a crossing stays silent until the client has set the four levels that
// bear on it.
f32 LevelOf(const Mixer& mixer, u32 element) {
  const auto found = mixer.levels.find(element);
  return found == mixer.levels.end() ? 0 : found->second;
}

// The level arrives as the bits in its slot.
ComponentResult SetParameter(Mixer* mixer, u32 parameter, u32 scope, u32 element, u32 level, u32) {
  if (!NamesLevel(*mixer, parameter, scope, element)) return kBadParameter;
  // Converting the number instead would turn 0.25, whose bits are 0x3E800000, into 1048576000.
  mixer->levels[element] = std::bit_cast<f32>(level);
  mixer->mix.reset();
  return kSuccess;
}

ComponentResult GetParameter(Mixer* mixer, u32 parameter, u32 scope, u32 element, f32* level) {
  if (!level || !NamesLevel(*mixer, parameter, scope, element)) return kBadParameter;
  *level = LevelOf(*mixer, element);
  return kSuccess;
}

// What a crossing gets is the product of four levels: overall 2, input 0.5, output 1 and its own
// 0.25 give 0.25.
ChannelMix MixOf(const Mixer& mixer) {
  const auto level = [&](u32 in, u32 out) { return LevelOf(mixer, MixerElement(in, out)); };
  const u32 inputs = mixer.input.channelsPerFrame, outputs = mixer.output.channelsPerFrame;
  std::vector<f32> levels;
  for (u32 in = 0; in < inputs; ++in)
    for (u32 out = 0; out < outputs; ++out)
      levels.push_back(level(kAllChannels, kAllChannels) * level(kAllChannels, out) *
                       level(in, kAllChannels) * level(in, out));
  return {inputs, outputs, levels};
}

// ---- Rendering ----

ComponentResult FetchInput(Mixer& mixer, u32* actionFlags, const AudioTimeStamp* time, u32 frames) {
  SoundBufferList& given = mixer.given.For(mixer.input);
  if (const AudioStatus status =
          mixer.source.proc(mixer.source.refCon, actionFlags, time, 0, frames, &given))
    return status;
  // A source that delivers fewer frames fails the render, since the mix reads that many from its
  // planes.
  if (PacketsIn(given, mixer.input).value_or(0) < frames) return kBadParameter;
  mixer.planes.clear();
  for (const SoundBuffer& buffer : BuffersOf(given))
    mixer.planes.push_back(static_cast<const f32*>(buffer.data));
  return kSuccess;
}

ComponentResult Render(Mixer* mixer, u32* actionFlags, const AudioTimeStamp* time, u32 bus,
                       u32 frames, SoundBufferList* output) {
  if (!mixer->isInitialized || !mixer->source.proc) return kPropertyNotReady;
  const auto isTooSmall = [&](const SoundBuffer& b) {
    // A buffer without memory passes, as it will be lent some.
    return b.data && b.byteSize / sizeof(f32) < frames;
  };
  // Checked before the source is asked, so a call refused here uses up no input.
  if (bus != 0 || frames > mixer->sliceFrames || !output ||
      output->count != mixer->output.channelsPerFrame ||
      std::ranges::any_of(BuffersOf(*output), isTooSmall))
    return kBadParameter;
  if (const ComponentResult error = FetchInput(*mixer, actionFlags, time, frames)) return error;

  if (!mixer->mix) mixer->mix = MixOf(*mixer);
  mixer->mix->MixPlanes(mixer->planes, frames, mixer->mixed);
  f32* plane = mixer->mixed.data();
  for (SoundBuffer& buffer : BuffersOf(*output)) {
    // A lent buffer points at its plane already, so the copy below is skipped.
    if (!buffer.data) buffer.data = plane;
    if (buffer.data != plane) std::copy_n(plane, frames, static_cast<f32*>(buffer.data));
    plane += frames;
  }
  // The sizes now tell what was rendered, 4 bytes a frame, not what the buffers can hold.
  SetByteSizes(*output, mixer->output, frames);
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<1, SetProperty>,
                  On<2, GetPropertyInfo>, On<3, GetProperty>, On<4, SetInitialized<true>>,
                  On<5, SetInitialized<false>>, On<6, SetParameter>, On<7, GetParameter>,
                  On<8, Render>, Accepted<9>, On<10, AddPropertyCallback>>;

}  // namespace

void RegisterMatrixMixer() {
  registry.Register({'aumx', 'mxmx', 'brnl', 0, 0}, "Matrix mixer", "", Dispatch<Selectors>,
                    nullptr);
}
