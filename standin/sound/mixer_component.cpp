/*
 * Adds up sound sources into blocks of linear PCM on request. The output format has to be set
 * first; then sources are added, started with a client's record, and drawn on by GetSourceData
 * until it returns no buffer. Decoding, change of rate and volume belong to MixerInput, and this
 * code converts the sum of those inputs to the output's sample form. OpenMixer gives back a mixer
 * whose output is already set.
 */
#include <map>

#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/sound/mixer.h"
#include "standin/sound/mixer_input.h"
#include "standin/sound/wave_settings.h"

// The older mixer stands at the beginning of a chain of sound components. Its sound is the sum of
// its sources, and lasts as long as the longest.
namespace {

constexpr u32 kMostFrames = 4096;  // in one buffer

struct Mixer {
  Instance self;
  SoundBufferRecord output;
  StreamFormatRecord format;
  u32 bufferFrames;
  std::map<u32, MixerInput> inputs;  // by their ids
  // Counts up and is not lowered on removal, so the id of a removed source does not soon name
  // another.
  u32 lastId;
  std::vector<Sample> sum;
  std::vector<u8> buffer;

  MixerInput* Input(u32 id) {
    const auto found = inputs.find(id);
    return found != inputs.end() ? &found->second : nullptr;
  }
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Mixer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Mixer* mixer, Instance) { return FreeInstanceRecord(mixer); }

// No component can stand behind it.
ComponentResult SetSource(Mixer*, u32, Instance) { return kBadParameter; }
ComponentResult GetSource(Mixer*, u32, Instance* source) {
  *source = 0;
  return kSuccess;
}

// Only before there are sources.
ComponentResult SetOutput(Mixer* mixer, const SoundBufferRecord* requested,
                          SoundBufferRecord** actual) {
  const StreamFormatRecord format =
      FormatOfCode(requested->format, RateOfFixed(requested->sampleRate), requested->channels,
                   requested->sampleSize);
  // Sources take over the rate and channels when they start, so the output may not change under
  // them.
  if (!FormOf(format) || !IsUsableRate(format.sampleRate) ||
      !AreUsableChannels(format.channelsPerFrame) || !mixer->inputs.empty()) {
    *actual = &mixer->output;
    return kBadParameter;
  }
  mixer->format = format;
  // A count of 0 asks for the most: 0 and 10000 both give 4096 frames, 2 gives 2.
  mixer->bufferFrames =
      requested->sampleCount != 0 ? std::min(requested->sampleCount, kMostFrames) : kMostFrames;
  mixer->output = *requested;
  mixer->output.flags = 0;
  return kSuccess;
}

ComponentResult GetSourceData(Mixer* mixer, SoundBufferRecord** record) {
  const std::optional<SampleForm> form = FormOf(mixer->format);
  if (!form) return kBadParameter;
  mixer->sum.assign(mixer->bufferFrames * mixer->format.channelsPerFrame, 0);
  std::size_t samples = 0;
  for (auto& [id, input] : mixer->inputs) {
    std::size_t added;
    // An input that fails has stopped itself, so the next call goes on without it.
    if (const Status status = input.AddTo(mixer->sum, added)) return status;
    samples = std::max(samples, added);
  }
  // Cut to the longest source, so the last block may be shorter than bufferFrames.
  mixer->buffer.resize(samples * form->bytes);
  WriteSamples(*form, mixer->sum, mixer->buffer);
  mixer->output.sampleCount = static_cast<u32>(samples / mixer->format.channelsPerFrame);
  // A null buffer tells the caller that no source had anything more. Otherwise the memory is the
  // mixer's, and the next call overwrites it.
  mixer->output.buffer = samples != 0 ? mixer->buffer.data() : nullptr;
  *record = &mixer->output;
  return kSuccess;
}

ComponentResult AddSource(Mixer* mixer, u32* id) {
  // A source needs the output's rate and channels when it starts, so the format has to be there
  // first.
  if (!FormOf(mixer->format)) return kBadParameter;
  mixer->inputs.try_emplace(++mixer->lastId);
  *id = mixer->lastId;
  return kSuccess;
}

ComponentResult RemoveSource(Mixer* mixer, u32 id) {
  return mixer->inputs.erase(id) != 0 ? kSuccess : kBadParameter;
}

ComponentResult GetInfo(Mixer*, u32, FourCC, void*) { return kSoundInfoUnknown; }

// All else that clients tell of a source, its decoder knows itself.
ComponentResult SetInfo(Mixer* mixer, u32 id, FourCC type, const void* value) {
  MixerInput* const input = mixer->Input(id);
  if (!input || type != 'wave') return kSoundInfoUnknown;
  return value ? input->SetSettings(WaveSettingsAt(value)) : kBadParameter;
}

ComponentResult StopSources(Mixer* mixer, i16, u32) {
  // The sources stay in the map with their ids and settings, and can be started again.
  for (auto& [id, input] : mixer->inputs) input.Stop();
  return kSuccess;
}

ComponentResult StartSource(Mixer* mixer, u32 id, SoundParameterRecord* record, u32) {
  MixerInput* const input = mixer->Input(id);
  // The input keeps the record and advances it, so it has to stay valid while the source plays.
  return input && record ? input->Start(*record, mixer->format) : kBadParameter;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<2, SetSource>,
                  On<3, GetSource>, On<4, GetSourceData>, On<5, SetOutput>, On<257, AddSource>,
                  On<258, RemoveSource>, On<259, GetInfo>, On<260, SetInfo>, On<262, StopSources>,
                  On<264, StartSource>>;

}  // namespace

void RegisterMixer() {
  registry.Register({'sour', 'mixr', 'brnl', 0, 0}, "Sound mixer", "", Dispatch<Selectors>,
                    nullptr);
}

Status OpenMixer(const SoundBufferRecord& output, Instance& mixer) {
  if (const Status status = registry.Open(FirstComponent('sour', 'mixr'), &mixer)) return status;
  SoundBufferRecord* actual = nullptr;
  const Status status = StatusOfResult(CallSoundComponentSetOutput(mixer, &output, &actual));
  // The refused instance is closed and the caller's variable becomes 0, so that it does not name a
  // closed one.
  if (status != kSuccess) registry.Close(std::exchange(mixer, 0));
  return status;
}
