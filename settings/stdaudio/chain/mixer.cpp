/*
 * Runs the host's matrix mixer with one bus on each side. The caller gets buffers from InputFor,
 * fills them and then calls Render, during which the mixer fetches them through GiveInput. Levels
 * are set late: initializing the mixer or swapping layouts only marks them as missing, and the
 * next Render sets them before it mixes.
 */
#include "settings/stdaudio/chain/mixer.h"

#include "settings/stdaudio/chain/debug_texts.h"
#include "settings/stdaudio/chain/mix_map.h"

namespace stdaudio {

AudioStatus Mixer::Open(Side input, Side output, bool debug) {
  constexpr ComponentSpec kMatrixMixer{'aumx', 'mxmx', 'brnl', 0, 0};
  constexpr u32 kBuses = 1, kFirstSliceFrames = 4096;
  input_ = std::move(input);
  output_ = std::move(output);
  debug_ = debug;
  AudioStatus status =
      HostComponentOpenInstanceOut(HostComponentNextMatch(0, &kMatrixMixer), mixer_.Out());
  if (!status) status = Set(kMixerElementCount, kMixerInput, kBuses);
  if (!status) status = Set(kMixerElementCount, kMixerOutput, kBuses);
  if (!status) status = Set(kMixerFormat, kMixerInput, input_.format);
  if (!status) status = Set(kMixerFormat, kMixerOutput, output_.format);
  // The mixer keeps this pointer for its callback, so the object must stay at its address from
  // here on.
  if (!status) status = Set(kMixerInputProc, kMixerGlobal, AudioMixerInputRecord{GiveInput, this});
  if (!status) status = Initialize(kFirstSliceFrames);
  // With debugging on, the levels are set at once so that the map is printed on opening; otherwise
  // the first Render does it.
  return !status && debug ? SetLevels() : status;
}

AudioStatus Mixer::Initialize(u32 sliceFrames) {
  hasLevels_ = false;
  sliceFrames_ = 0;  // so that the next render tries again
  if (const AudioStatus status = Set(kMixerSliceFrames, kMixerGlobal, sliceFrames)) return status;
  if (const AudioStatus status = CallAudioMixerInitialize(Get())) return status;
  sliceFrames_ = sliceFrames;
  return kSuccess;
}

AudioStatus Mixer::SetLevel(u32 input, u32 output, f32 level) {
  return CallAudioMixerSetParameter(Get(), kMixerLevel, kMixerGlobal, MixerElement(input, output),
                                    level, 0);
}

// A crossing is heard through the overall level and those of its input and output as well. With
// these at 1, the levels of the map hold as they are.
AudioStatus Mixer::OpenAllChannels() {
  AudioStatus status = SetLevel(kAllChannels, kAllChannels, 1);
  for (u32 in = 0; !status && in < input_.format.channelsPerFrame; ++in)
    status = SetLevel(in, kAllChannels, 1);
  for (u32 out = 0; !status && out < output_.format.channelsPerFrame; ++out)
    status = SetLevel(kAllChannels, out, 1);
  return status;
}

AudioStatus Mixer::SetLevels() {
  MixMap map;
  AudioStatus status = OpenAllChannels();
  if (!status) status = MapChannels(input_, output_, map);
  for (u32 in = 0; !status && in < map.inputs; ++in) {
    for (u32 out = 0; !status && out < map.outputs; ++out) {
      f32& level = map.Row(in)[out];
      // A level that is to stay is read back into the map, so that the printed map shows what the
      // mixer really uses.
      status = level != MixMap::kUnchanged
                   ? SetLevel(in, out, level)
                   : CallAudioMixerGetParameter(Get(), kMixerLevel, kMixerGlobal,
                                                MixerElement(in, out), &level);
    }
  }
  // After a failure halfway this stays false, and the next Render sets all levels again.
  hasLevels_ = status == kSuccess;
  if (hasLevels_ && debug_) PrintMixMap(map);
  return status;
}

// Only layouts change hands, so both mixers must have the same formats.
void Mixer::SwapLayouts(Mixer& other) {
  input_.layout.swap(other.input_.layout);
  output_.layout.swap(other.output_.layout);
  hasLevels_ = other.hasLevels_ = false;
}

SoundBufferList& Mixer::InputFor(u32& frames) {
  constexpr u32 kMostSamples = 1 << 22;  // a converter that wants more asks again
  const u32 channels = input_.format.channelsPerFrame;
  // With six channels this allows 4194304 / 6 = 699050 frames. It also keeps the products below
  // within 32 bits.
  frames = std::min(frames, kMostSamples / channels);
  if (samples_.size() < frames * channels) samples_.resize(frames * channels);
  // One list has room for a single buffer, so a row of lists, one for each channel, gives the
  // first enough space behind it for all buffers.
  list_.resize(channels);
  list_[0].count = channels;
  f32* plane = samples_.data();
  for (SoundBuffer& buffer : BuffersOf(list_[0])) {
    // Channels lie one after the other: with 1000 frames the second starts at sample 1000.
    buffer = {1, frames * u32{sizeof(f32)}, plane};
    plane += frames;
  }
  return list_[0];
}

AudioStatus Mixer::GiveInput(void* self, u32*, const AudioTimeStamp*, u32, u32,
                             SoundBufferList* data) {
  std::vector<SoundBufferList>& list = static_cast<Mixer*>(self)->list_;
  // Empty means that InputFor has not been called yet, so there is nothing to mix.
  if (list.empty()) return kNoOutputConverter;
  // Only the buffer records are copied, not the samples, which must therefore stay in place until
  // Render returns.
  std::copy_n(+list[0].buffers, std::min<std::size_t>(list.size(), data->count), +data->buffers);
  return kSuccess;
}

AudioStatus Mixer::Render(u32 frames, SoundBufferList* output) {
  constexpr u32 kHasSampleTime = 1;
  // Slices only grow. After a failed attempt the size is 0, so any frames at all lead back here.
  if (frames > sliceFrames_) {
    if (const AudioStatus status = CallAudioMixerUninitialize(Get())) return status;
    if (const AudioStatus status = Initialize(frames)) return status;
  }
  if (const AudioStatus status = hasLevels_ ? kSuccess : SetLevels()) return status;
  const AudioTimeStamp time{static_cast<f64>(framesRendered_), {}, kHasSampleTime, 0};
  // Each slice starts where the last ended: after 4096 and 1000 frames the next has the time 5096.
  framesRendered_ += frames;
  u32 actionFlags = 0;
  return CallAudioMixerRender(Get(), &actionFlags, &time, 0, frames, output);
}

}  // namespace stdaudio
