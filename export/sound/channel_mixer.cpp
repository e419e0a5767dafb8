/*
 * Works out how loud each source channel is in each output channel, and mixes with the host's
 * matrix mixer accordingly. MixLevels::Choose fills the table, which ChannelMixer::Open hands to
 * the mixer once that is initialized. Mix notes its input in input_ and renders; during that call
 * the mixer comes back through Input to fetch it. The mixer keeps the object's address for this,
 * so the object must not move after Open.
 */
#include "export/sound/channel_mixer.h"

namespace exporting {
namespace {

// A layout too short for its fixed part counts as missing. One or two channels then pass for mono
// or stereo; more stay without a layout, and Choose does not ask the host about them.
ChannelLayout LayoutOrDefault(const StreamSound& sound) {
  if (sound.layout.size() >= offsetof(ChannelLayoutRecord, descriptions)) return sound.layout;
  if (sound.format.channelsPerFrame == 1) return LayoutWithTag(ChannelLayoutRecord::kMono);
  if (sound.format.channelsPerFrame == 2) return LayoutWithTag(ChannelLayoutRecord::kStereo);
  return {};
}

}  // namespace

Status MixLevels::Choose(const StreamSound& source, const StreamSound& output) {
  constexpr u32 kMostChannels = 4096;
  inputs_ = source.format.channelsPerFrame;
  outputs_ = output.format.channelsPerFrame;
  // The subtraction is unsigned, so 0 channels wrap around and are refused as well. With at most
  // 4096 on each side, the table's size in bytes fits 32 bits.
  if (inputs_ - 1 >= kMostChannels || outputs_ - 1 >= kMostChannels) return kBadSoundFormat;
  levels_.resize(inputs_ * outputs_);

  const ChannelLayout from = LayoutOrDefault(source), to = LayoutOrDefault(output);
  const bool toMono = TagOf(to) == ChannelLayoutRecord::kMono;
  // One channel stays as loud as it is, and the sum of unnamed ones is what clients expect.
  const bool isFixed = inputs_ * outputs_ == 1 || (toMono && source.layout.empty());
  if (!isFixed && !from.empty() && !to.empty()) {
    const LayoutPairSpecifier pair{reinterpret_cast<const ChannelLayoutRecord*>(from.data()),
                                   reinterpret_cast<const ChannelLayoutRecord*>(to.data())};
    const u32 room = static_cast<u32>(levels_.size() * sizeof(f32));
    u32 size = room;
    const AudioStatus status =
        HostAudioFormatReadProperty('mmap', sizeof pair, &pair, &size, levels_.data());
    // An answer counts only if it fills the whole table. After any other result except a lack of
    // memory, the loop below overwrites the levels.
    if (status == kOutOfMemory || (status == kSuccess && size == room))
      return static_cast<Status>(status);
  }
  // Rows are inputs: with 2 inputs and 3 outputs, index 4 is input 1 in output 1, and gets 1.
  for (u32 at = 0; at < levels_.size(); ++at)
    levels_[at] = toMono || at / outputs_ == at % outputs_;
  return kSuccess;
}

bool MixLevels::ChangesNothing() const {
  for (u32 at = 0; at < levels_.size(); ++at)
    if (levels_[at] != (at / outputs_ == at % outputs_)) return false;
  // Two channels into three pass the loop, as their diagonal is all ones, but still change the
  // number of channels.
  return inputs_ == outputs_;
}

Status ChannelMixer::Open(f64 sampleRate, const MixLevels& levels) {
  const ComponentSpec matrixMixer{'aumx', 'mxmx', 'brnl', 0, 0};
  if (const Status status =
          HostComponentOpenInstanceOut(HostComponentNextMatch(0, &matrixMixer), mixer_.Out()))
    return status;

  StreamFormatRecord input{};
  HostFillCanonicalFormat(&input, sampleRate, levels.Inputs());
  HostFillCanonicalFormat(&output_, sampleRate, levels.Outputs());
  AudioStatus status = kSuccess;
  // After the first failure the remaining calls are skipped, so its status is the one returned.
  const auto set = [&](MixerProperty property, MixerScope scope, const auto& value) {
    if (status == kSuccess)
      status = CallAudioMixerSetProperty(mixer_.Get(), property, scope, 0, &value, sizeof value);
  };
  set(kMixerElementCount, kMixerInput, u32{1});
  set(kMixerElementCount, kMixerOutput, u32{1});
  set(kMixerFormat, kMixerInput, input);
  set(kMixerFormat, kMixerOutput, output_);
  set(kMixerInputProc, kMixerGlobal, AudioMixerInputRecord{Input, this});

  u32 size = sizeof mostFrames_;
  // AudioChain::Decode keeps its portions within this limit.
  if (status == kSuccess)
    status = CallAudioMixerGetProperty(mixer_.Get(), kMixerSliceFrames, kMixerGlobal, 0,
                                       &mostFrames_, &size);
  if (status == kSuccess) status = CallAudioMixerInitialize(mixer_.Get());
  return status == kSuccess ? SetLevels(levels) : HostAudioStatusToError(status);
}

// The levels of the whole, of each output and of each input are all set to 1, so that the level of
// each pair alone shapes the mix.
Status ChannelMixer::SetLevels(const MixLevels& levels) const {
  AudioStatus status = kSuccess;
  const auto set = [&](u32 input, u32 output, f32 level) {
    if (status == kSuccess)
      status = CallAudioMixerSetParameter(mixer_.Get(), kMixerLevel, kMixerGlobal,
                                          MixerElement(input, output), level, 0);
  };
  set(kAllChannels, kAllChannels, 1);
  for (u32 output = 0; output < levels.Outputs(); ++output) set(kAllChannels, output, 1);
  for (u32 input = 0; input < levels.Inputs(); ++input) {
    set(input, kAllChannels, 1);
    for (u32 output = 0; output < levels.Outputs(); ++output)
      set(input, output, levels.Level(input, output));
  }
  return HostAudioStatusToError(status);
}

Status ChannelMixer::Mix(SoundBufferList& input, u32 frames, SoundBufferList& result) {
  // Must be set before rendering, because the mixer calls Input from within the render call.
  input_ = &input;
  u32 actions = 0;
  SoundBufferList* const mixed = mixed_.Prepare(output_, frames * output_.bytesPerFrame);
  if (const AudioStatus status =
          CallAudioMixerRender(mixer_.Get(), &actions, &time_, 0, frames, mixed))
    return HostAudioStatusToError(status);
  // Each render has to start where the last one ended: after 4096 frames from time 0, the next
  // starts at 4096.
  time_.sampleTime += frames;
  PointAtBuffers(result, *mixed);
  return kSuccess;
}

AudioStatus ChannelMixer::Input(void* mixer, u32*, const AudioTimeStamp*, u32, u32,
                                SoundBufferList* list) {
  SoundBufferList& input = *static_cast<ChannelMixer*>(mixer)->input_;
  // PointAtBuffers copies only as many buffers as both lists have, so a longer list would keep
  // some that were never filled.
  if (list->count != input.count) return kBadParameter;
  PointAtBuffers(*list, input);
  return kSuccess;
}

}  // namespace exporting
