/*
 * TimePulls drives the conversions: each iteration asks for 4096 frames, and the request travels
 * back through callbacks until GiveSound answers it with the same static stereo sound. The
 * component is timed against a single converter for the deeper format, and against MixByHand for
 * mono. There a pull runs from the output converter through GiveMix, the mixer and GivePlanes to
 * the input converter. The other benchmarks time opening, closing and the restoring of settings,
 * without any sound.
 */
#include <benchmark/benchmark.h>

#include "host/audio_mixer_calls.h"
#include "host/component_calls.h"
#include "host/components.h"
#include "host/owned_handle.h"
#include "host/settings_calls.h"
#include "host/stream_formats.h"

// What StdAudio adds to the host's converters and mixer, beside those driven by hand.
namespace {

constexpr u32 kFrames = 4096;
// Bytes per frame are channels times bytes per sample: 2 * 2 = 4, 2 * 3 = 6 and 1 * 2 = 2.
constexpr StreamFormatRecord kStereo{48000, 'lpcm', 12, 4, 1, 4, 2, 16, 0},
    kDeepStereo{48000, 'lpcm', 14, 6, 1, 6, 2, 24, 0}, kMono{48000, 'lpcm', 12, 2, 1, 2, 1, 16, 0};

// Caller is a template parameter because the component and the converter pass different types
// first; the argument is unused, so one function serves both.
template <class Caller>
AudioStatus GiveSound(Caller, u32* frames, SoundBufferList* data, PacketDescription**, void*) {
  // Static, because the caller reads the samples after this function has returned. Its 8192
  // samples are 4096 stereo frames, or 16,384 bytes.
  static std::vector<i16> sound(2 * kFrames, 1000);
  *frames = kFrames;
  data->buffers[0] = {2, 4 * kFrames, sound.data()};
  return kSuccess;
}

template <class Pull>
void TimePulls(benchmark::State& state, const StreamFormatRecord& output, Pull pull) {
  std::vector<u8> room(kFrames * output.bytesPerPacket);
  for (auto _ : state) {
    u32 frames = kFrames;
    // The list is built anew for each pull, since the callee gets a pointer to it and may change
    // the sizes.
    SoundBufferList list{1,
                         {{output.channelsPerFrame, static_cast<u32>(room.size()), room.data()}}};
    // GiveSound never runs dry, so a count below kFrames is a failure here and not the end of the
    // sound.
    if (pull(&frames, &list) || frames != kFrames) state.SkipWithError("no sound");
  }
}

// The input format matches what GiveSound supplies. The caller closes the instance.
Instance OpenAudio(const StreamFormatRecord& output) {
  const Instance audio = HostComponentOpenDefault('scdi', 'audi');
  CallComponentSetProperty(audio, 'scda', 'isbd', sizeof kStereo, &kStereo);
  CallComponentSetProperty(audio, 'scda', 'osbd', sizeof output, &output);
  return audio;
}

void StdAudioConverts(benchmark::State& state, StreamFormatRecord output) {
  const Instance audio = OpenAudio(output);
  TimePulls(state, output, [&](u32* frames, SoundBufferList* list) {
    return CallStdAudioConvertWithInputProc(audio, GiveSound, nullptr, frames, list, nullptr);
  });
  HostComponentCloseInstance(audio);
}

void StdAudioConverterByHand(benchmark::State& state) {
  AudioConverter converter = nullptr;
  HostAudioConverterOpen(&kStereo, &kDeepStereo, &converter);
  TimePulls(state, kDeepStereo, [&](u32* frames, SoundBufferList* list) {
    return HostAudioConverterPull(converter, GiveSound, nullptr, frames, list, nullptr);
  });
  HostAudioConverterClose(converter);
}

// Stereo to mono.
struct MixByHand {
  // Builds the chain from both ends: kStereo to canonical stereo, the mixer, then canonical mono
  // to kMono. The mixer gets its formats and its source before it is initialized, and its levels
  // afterwards.
  MixByHand() {
    StreamFormatRecord from, to;
    HostFillCanonicalFormat(&from, 48000, 2);
    HostFillCanonicalFormat(&to, 48000, 1);
    HostAudioConverterOpen(&kStereo, &from, &input);
    HostAudioConverterOpen(&to, &kMono, &output);
    // The mixer calls back with this address, so the object must stay where it was constructed
    // while the mixer is in use.
    const AudioMixerInputRecord source{GivePlanes, this};
    CallAudioMixerSetProperty(mixer, kMixerFormat, kMixerInput, 0, &from, sizeof from);
    CallAudioMixerSetProperty(mixer, kMixerFormat, kMixerOutput, 0, &to, sizeof to);
    CallAudioMixerSetProperty(mixer, kMixerInputProc, kMixerGlobal, 0, &source, sizeof source);
    CallAudioMixerInitialize(mixer);
    // Sets 3 * 2 = 6 levels to 1: the two crossings of an input with the output, each input alone,
    // the output alone, and the one for all channels on both sides.
    for (const u32 in : {0u, 1u, kAllChannels})
      for (const u32 out : {0u, kAllChannels})
        CallAudioMixerSetParameter(mixer, kMixerLevel, kMixerGlobal, MixerElement(in, out), 1, 0);
  }
  ~MixByHand() {
    HostAudioConverterClose(input);
    HostAudioConverterClose(output);
    HostComponentCloseInstance(mixer);
  }

  // Feeds the mixer. Each channel has a plane of its own: channel 0 starts at planes[0], channel 1
  // at planes[4096]. A request may be for kFrames at most, since that is all a plane holds.
  static AudioStatus GivePlanes(void* self, u32*, const AudioTimeStamp*, u32, u32 frames,
                                SoundBufferList* data) {
    MixByHand& mix = *static_cast<MixByHand*>(self);
    // Allocates on the first call only; later calls find the size unchanged.
    mix.planes.resize(2 * kFrames);
    for (const u32 c : {0, 1}) BuffersOf(*data)[c] = {1, 4 * kFrames, &mix.planes[c * kFrames]};
    return HostAudioConverterPull(mix.input, GiveSound, nullptr, &frames, data, nullptr);
  }
  // Feeds the output converter. The count is left as it came, which tells the converter that the
  // whole request was rendered.
  static AudioStatus GiveMix(AudioConverter, u32* frames, SoundBufferList* data,
                             PacketDescription**, void* self) {
    u32 flags = 0;
    const AudioTimeStamp time{};
    return CallAudioMixerRender(static_cast<MixByHand*>(self)->mixer, &flags, &time, 0, *frames,
                                data);
  }

  AudioConverter input = nullptr, output = nullptr;
  // Opened by its initializer, which runs before the constructor's body sets properties on it.
  Instance mixer = HostComponentOpenDefault('aumx', 'mxmx');
  std::vector<f32> planes;
};

void StdAudioMixByHand(benchmark::State& state) {
  MixByHand mix;
  TimePulls(state, kMono, [&](u32* frames, SoundBufferList* list) {
    return HostAudioConverterPull(mix.output, MixByHand::GiveMix, &mix, frames, list, nullptr);
  });
}

// The settings come from the instance they are written back to, so each iteration restores the
// same values.
void StdAudioRestores(benchmark::State& state) {
  const Instance audio = OpenAudio(kMono);
  OwnedHandle stored;
  CallStdCompressionGetSettingsAtoms(audio, stored.Out());
  for (auto _ : state)
    if (CallStdCompressionSetSettingsAtoms(audio, stored.Get())) state.SkipWithError("refused");
  HostComponentCloseInstance(audio);
}

void StdAudioChainOpenedByHand(benchmark::State& state) {
  // The temporary is destroyed at the end of the statement, so closing the chain is timed along
  // with opening it.
  for (auto _ : state) MixByHand();
}

void StdAudioOpens(benchmark::State& state, FourCC kind) {
  for (auto _ : state) HostComponentCloseInstance(HostComponentOpenDefault('scdi', kind));
}

BENCHMARK_CAPTURE(StdAudioConverts, deeper, kDeepStereo);
BENCHMARK(StdAudioConverterByHand);
BENCHMARK_CAPTURE(StdAudioConverts, to_mono, kMono);
BENCHMARK(StdAudioMixByHand);
BENCHMARK(StdAudioRestores);
BENCHMARK(StdAudioChainOpenedByHand);
BENCHMARK_CAPTURE(StdAudioOpens, itself, 'audi');
BENCHMARK_CAPTURE(StdAudioOpens, StdSound1, 'soun');

}  // namespace
