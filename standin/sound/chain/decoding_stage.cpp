#include "standin/sound/chain/decoding_stage.h"

#include "standin/sound/wave_settings.h"
#include "support/numbers.h"

Status DecodingStage::Open(const StreamFormatRecord& format) {
  format_ = format;
  if (IsDvSound(format.format)) format_.channelsPerFrame = 2;  // whatever the frames hold
  form_ = FormOf(format);
  if (IsPcm(format)) return form_ ? kSuccess : kBadSoundFormat;
  own_ = FindOwnDecoder(format.format);
  return own_ ? kSuccess : codec_.Open('sdec', format.format);
}

Status DecodingStage::SetSettings(std::span<const u8> settings) {
  if (codec_) return codec_.SetSettings('wave', settings);
  if (!form_ || form_->bytes <= 2) return kSoundInfoUnknown;
  form_->order = ByteOrderIn(settings).value_or(form_->order);
  return kSuccess;
}

PacketSize DecodingStage::Packet() const {
  const u32 channels = format_.channelsPerFrame;
  if (form_) return {1, form_->bytes * channels};
  if (own_) return {own_->packet.frames, own_->packet.bytes * channels};
  const PacketFormatInfo layout = codec_.Layout(channels);
  return {layout.samplesPerPacket, layout.bytesPerFrame};
}

Status DecodingStage::Start() {
  packet_ = Packet();
  if (packet_.frames == 0 || packet_.bytes == 0) return kBadSoundFormat;
  if (!codec_) return kSuccess;
  // A decoder that lacks its settings would cut the blocks in the wrong places.
  const bool sizeIsKnown = format_.bytesPerPacket != 0 && !IsDvSound(format_.format);
  if (sizeIsKnown && format_.bytesPerPacket != packet_.bytes) return kBadSoundFormat;

  const auto channels = static_cast<u16>(format_.channelsPerFrame);
  const u32 rate = FixedOfRate(format_.sampleRate);
  return codec_.Start({0, format_.format, channels, 16, rate, 0, nullptr, 0},
                      {0, 'sowt', channels, 16, rate, 0, nullptr, 0});
}

Status DecodingStage::Decode(std::span<const u8> bytes, const SampleSink& sink) {
  const std::size_t skipped = std::min(passedOver_, bytes.size());
  passedOver_ -= skipped;
  bytes = bytes.subspan(skipped);

  const bool joinsWaiting = !waiting_.Waiting().empty();
  if (joinsWaiting) {
    waiting_.Append(bytes);
    bytes = waiting_.Waiting();
  }
  std::size_t used = bytes.size() / packet_.bytes * packet_.bytes;
  if (used > 0) {
    if (const Status status =
            codec_ ? DecodeByCodec(bytes, used, sink) : DecodeOwn(bytes.first(used), sink))
      return status;
  }
  if (used > bytes.size()) passedOver_ = std::exchange(used, bytes.size()) - bytes.size();
  joinsWaiting ? waiting_.Drop(used) : waiting_.Append(bytes.subspan(used));
  return kSuccess;
}

void DecodingStage::Stop() {
  codec_.Stop();
  waiting_.Clear();
  passedOver_ = 0;
}

Status DecodingStage::DecodeOwn(std::span<const u8> packets, const SampleSink& sink) {
  const u32 channels = format_.channelsPerFrame;
  const std::size_t packetSamples = packet_.frames * channels;
  const std::size_t blockPackets = std::max<std::size_t>(kBlockSamples / packetSamples, 1);
  while (!packets.empty()) {
    const std::size_t count = std::min(blockPackets, packets.size() / packet_.bytes);
    block_.resize(count * packetSamples);
    form_ ? ReadSamples(*form_, packets, block_) : own_->Decode(packets, channels, block_);
    if (const Status status = sink(block_)) return status;
    packets = packets.subspan(count * packet_.bytes);
  }
  return kSuccess;
}

// The decoder is told the real number of bytes, and shows how many it used: the frames of DV are
// not made of the packets that their decoder names.
Status DecodingStage::DecodeByCodec(std::span<const u8> bytes, std::size_t& used,
                                    const SampleSink& sink) {
  const u32 frames = Saturate<u32>(i64{packet_.frames} * (bytes.size() / packet_.bytes));
  const Status status = codec_.Code(bytes, frames, [&](const SoundBufferRecord& pcm) -> Status {
    if (pcm.channels != format_.channelsPerFrame) return kBadSoundFormat;
    block_.resize(std::size_t{pcm.sampleCount} * pcm.channels);
    ReadSamples(kNative16, {pcm.buffer, block_.size() * kNative16.bytes}, block_);
    return sink(block_);
  });
  used = codec_.BytesUsed();
  return status;
}
