#include "standin/sound/sound_conversion.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "host/sound_component_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/memory/objects.h"
#include "standin/sound/packet_layout.h"

Status SoundConverterRecord::Open(const SoundBufferRecord& input, const SoundBufferRecord& output,
                                  SoundConverter* result) {
  for (const SoundBufferRecord* sound : {&input, &output}) {
    const bool sizeFits = sound->sampleSize >= 8 && sound->sampleSize <= 32;
    if (sound->channels == 0 || (IsHostPcm(sound->format) && !sizeFits)) return kBadParameter;
  }
  OwnedObject<SoundConverterRecord> converter(NewObject<SoundConverterRecord>());
  if (!converter) return kOutOfMemory;
  converter->input_ = input;
  converter->client_.given.base = input;
  SoundFeed* feed = &converter->client_;

  if (!IsHostPcm(input.format) && input.format != 'ulaw' && input.format != 'alaw') {
    const Component codec = FirstComponent('sdec', input.format);
    if (codec == 0) return kNoComponent;
    converter->decoder_ = std::make_unique<ComponentFeed>(codec, *feed);
    feed = converter->decoder_.get();
    SoundBufferRecord pcm = input;
    pcm.format = 'sowt';
    pcm.sampleSize = 16;
    pcm.sampleCount = 0;
    SoundBufferRecord* actual = nullptr;
    const ComponentResult error =
        CallSoundComponentSetOutput(converter->decoder_->Codec(), &pcm, &actual);
    if (error != 0) return static_cast<Status>(error);
  }

  SoundBufferRecord pcm = output;
  Component encoder = 0;
  if (!IsHostPcm(output.format)) {
    encoder = FirstComponent('scom', output.format);
    if (encoder == 0) return kNoComponent;
    const ComponentSpec& spec = registry.FindComponent(encoder)->spec;
    const bool takes16Bits = spec.flags & 4;
    pcm.format = takes16Bits ? 'sowt' : 'raw ';
    pcm.sampleSize = takes16Bits ? 16 : 8;
  }
  converter->pcm_ = std::make_unique<PcmConverter>(*feed, pcm);
  if (encoder != 0) {
    converter->encoder_ = std::make_unique<ComponentFeed>(encoder, *converter->pcm_);
    if (converter->encoder_->Codec() == 0) return kNoComponent;
  }
  *result = converter.release();
  return kSuccess;
}

Status SoundConverterRecord::SetSetting(FourCC id, void* value) {
  const auto set = [&](const std::unique_ptr<ComponentFeed>& codec, FourCC type) {
    return codec ? static_cast<Status>(CallSoundComponentSetInfo(codec->Codec(), 0, type, value))
                 : kSoundInfoUnknown;
  };
  switch (id) {
    case 'wave':
    case 'cvbr':
      return set(decoder_, id);
    case 'evaw':
      return set(encoder_, 'wave');
    case 'optd':
      return set(encoder_, id);
    case 'cprt':
      pcm_->Output().sampleRate = *static_cast<u32*>(value);
      return kSuccess;
    case 'cpct':
      pcm_->Output().channels = static_cast<u16>(*static_cast<u32*>(value));
      return kSuccess;
    case 'srcx':
      CompletePacket();
      return kSuccess;
    default:
      return kSoundInfoUnknown;
  }
}

Status SoundConverterRecord::GetSetting(FourCC id, void* value) {
  if (!encoder_) return kSoundInfoUnknown;
  if (id == 'optd')
    return static_cast<Status>(CallSoundComponentGetInfo(encoder_->Codec(), 0, id, value));
  if (id != 'cmxp') return kSoundInfoUnknown;
  *static_cast<u32*>(value) = OutputLayout().bytesPerFrame;
  return kSuccess;
}

PacketFormatInfo SoundConverterRecord::InputLayout() const {
  if (decoder_) return CodecLayout(decoder_->Codec(), input_.channels);
  return PcmLayout(input_);
}

PacketFormatInfo SoundConverterRecord::OutputLayout() const {
  const SoundBufferRecord& pcm = pcm_->Output();
  return encoder_ ? CodecLayout(encoder_->Codec(), pcm.channels) : PcmLayout(pcm);
}

void SoundConverterRecord::BufferSizes(u32 inputBudget, u32* inputFrames, u32* inputBytes,
                                       u32* outputBytes) {
  const PacketFormatInfo in = InputLayout(), out = OutputLayout();
  *inputFrames = inputBudget / in.bytesPerFrame;
  *inputBytes = *inputFrames * in.bytesPerFrame;
  u64 frames = u64{*inputFrames} * in.samplesPerPacket;
  const u32 from = input_.sampleRate, to = pcm_->Output().sampleRate;
  if (from != 0 && to != 0) frames = frames * to / from;  // a side without a rate follows the other
  // A step may complete a packet that the one before it began, and end another.
  *outputBytes = static_cast<u32>(frames / out.samplesPerPacket + 2) * out.bytesPerFrame;
  stepRoom_ = *outputBytes;
}

Status SoundConverterRecord::Run(const void* input, u32 inputFrames, void* output,
                                 u32* outputFrames, u32* outputBytes) {
  client_.fill = nullptr;
  client_.hasBuffer = true;
  client_.given.base = input_;
  client_.given.base.buffer = static_cast<u8*>(const_cast<void*>(input));
  client_.given.base.sampleCount = inputFrames * InputLayout().samplesPerPacket;
  return Deliver(output, ~0u, stepRoom_, outputFrames, outputBytes);
}

Status SoundConverterRecord::Pull(SoundSourceFillProc fill, void* refCon, void* output,
                                  u32 outputSize, u32* outputBytes, u32* outputFrames,
                                  u32* outputFlags) {
  client_.fill = fill;
  client_.refCon = refCon;
  const Status status = Deliver(output, outputSize, outputSize, outputFrames, outputBytes);
  // Until the client was asked in vain, a stage may still hold its last buffer.
  *outputFlags = made_.empty() && client_.isDry ? 0u : kMoreSoundIsHeld;
  return status;
}

Status SoundConverterRecord::Finish(void* output, u32* outputFrames, u32* outputBytes) {
  client_.fill = nullptr;
  CompletePacket();
  return Deliver(output, ~0u, stepRoom_, outputFrames, outputBytes);
}

// Encoders keep back what does not fill a packet. Silence fills the last one.
void SoundConverterRecord::CompletePacket() {
  const u32 packetFrames = OutputLayout().samplesPerPacket;
  const u32 begun = static_cast<u32>(pcm_->FramesDelivered() % packetFrames);
  if (begun > 0) pcm_->AddSilence(packetFrames - begun);
}

// Pulls the last stage until there are wantedBytes or the client has nothing more, and hands out
// the whole packets that there is room for. What has none waits for the next step: a codec may make
// more of its input than its packet layout says.
Status SoundConverterRecord::Deliver(void* output, u32 wantedBytes, u32 room, u32* frames,
                                     u32* bytes) {
  *frames = *bytes = 0;
  const PacketFormatInfo layout = OutputLayout();
  SoundFeed& last = encoder_ ? static_cast<SoundFeed&>(*encoder_) : *pcm_;
  client_.isDry = false;
  while (made_.size() < wantedBytes) {
    SoundBufferRecord* record = nullptr;
    if (const ComponentResult error = last.Next(&record)) return static_cast<Status>(error);
    if (!record || !record->buffer) break;
    if (record->sampleCount == 0 && client_.isDry) break;
    made_.insert(
        made_.end(), record->buffer,
        record->buffer + record->sampleCount / layout.samplesPerPacket * layout.bytesPerFrame);
  }
  *frames = static_cast<u32>(std::min<std::size_t>(made_.size(), room) / layout.bytesPerFrame);
  *bytes = *frames * layout.bytesPerFrame;
  std::copy_n(made_.begin(), *bytes, static_cast<u8*>(output));
  made_.erase(made_.begin(), made_.begin() + *bytes);
  return kSuccess;
}

ComponentResult SoundConverterRecord::ClientFeed::Next(SoundBufferRecord** record) {
  *record = &given.base;
  if (!fill && std::exchange(hasBuffer, false)) return kSuccess;
  SoundBufferRecord* filled = nullptr;
  if (fill && fill(&filled, refCon)) {
    std::memcpy(&given, filled, IsExtended(*filled) ? sizeof given : sizeof given.base);
    return kSuccess;
  }
  isDry = true;
  static u8 nothing;
  given.base.buffer = &nothing;
  given.base.sampleCount = 0;
  return kSuccess;
}
