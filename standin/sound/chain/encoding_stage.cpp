#include "standin/sound/chain/encoding_stage.h"

#include "standin/sound/wave_settings.h"

Status EncodingStage::Open(const StreamFormatRecord& format) {
  format_ = format;
  if (IsPcm(format)) {
    const std::optional<SampleForm> form = FormOf(format);
    if (form) form_ = *form;
    return form ? kSuccess : kBadSoundFormat;
  }
  if (const Status status = codec_.Open('scom', format.format)) return status;
  TellCodec();  // its settings may still make possible what it refuses now
  const bool takes8Bits = codec_.Layout(1).bytesPerSample == 1;
  form_ = takes8Bits ? SampleForm{SampleKind::kUnsigned, 1, std::endian::native} : kNative16;
  return kSuccess;
}

void EncodingStage::SetRateAndChannels(f64 rate, u32 channels) {
  format_.sampleRate = rate;
  format_.channelsPerFrame = channels;
  TellCodec();
}

Status EncodingStage::SetSettings(std::span<const u8> settings) {
  if (codec_) {
    const Status status = codec_.SetSettings('evaw', settings);
    TellCodec();  // the settings may have been made for another sound
    return status;
  }
  if (form_.bytes <= 2) return kSoundInfoUnknown;
  form_.order = ByteOrderIn(settings).value_or(form_.order);
  return kSuccess;
}

// The packets of some encoders depend on both; the others do not know these types.
Status EncodingStage::TellCodec() {
  const u32 channels = format_.channelsPerFrame, rate = FixedOfRate(format_.sampleRate);
  const Status answers[] = {codec_.SetInfo('cpct', &channels),
                            rate == 0 ? kSuccess : codec_.SetInfo('cprt', &rate)};
  for (const Status status : answers)
    if (status != kSuccess && status != kSoundInfoUnknown) return status;
  return kSuccess;
}

PacketSize EncodingStage::Packet() const {
  if (!codec_) return {1, form_.bytes * format_.channelsPerFrame};
  const PacketFormatInfo layout = codec_.Layout(format_.channelsPerFrame);
  return {layout.samplesPerPacket, layout.bytesPerFrame};
}

Status EncodingStage::Start() {
  if (!codec_) return kSuccess;
  if (const Status status = TellCodec()) return status;
  const auto channels = static_cast<u16>(format_.channelsPerFrame);
  const auto bits = static_cast<u16>(8 * form_.bytes);
  const u32 rate = FixedOfRate(format_.sampleRate);
  const FourCC pcm = bits == 8 ? 'raw ' : 'sowt';
  if (const Status status = codec_.Start({0, pcm, channels, bits, rate, 0, nullptr, 0},
                                         {0, format_.format, channels, bits, rate, 0, nullptr, 0}))
    return status;
  packet_ = Packet();
  framesBegun_ = 0;
  return packet_.frames == 0 || packet_.bytes == 0 ? kBadSoundFormat : kSuccess;
}

Status EncodingStage::Encode(std::span<const Sample> samples) {
  if (samples.empty()) return kSuccess;  // to an encoder, no buffer is the end
  if (!codec_) {
    WriteSamples(form_, samples, made_.Grow(samples.size() * form_.bytes));
    return kSuccess;
  }
  pcm_.resize(samples.size() * form_.bytes);
  WriteSamples(form_, samples, pcm_);
  const u32 frames = static_cast<u32>(samples.size()) / format_.channelsPerFrame;
  framesBegun_ = (framesBegun_ + frames) % packet_.frames;
  return codec_.Code(pcm_, frames, PacketTaker());
}

Status EncodingStage::End() {
  if (!codec_) return kSuccess;
  const u32 missing = (packet_.frames - framesBegun_) % packet_.frames;
  if (const Status status = Encode(std::vector<Sample>(missing * format_.channelsPerFrame)))
    return status;
  return codec_.End(PacketTaker());
}

SoundCodec::Taker EncodingStage::PacketTaker() {
  return [this](const SoundBufferRecord& packets) {
    made_.Append({packets.buffer, packets.sampleCount / packet_.frames * packet_.bytes});
    return kSuccess;
  };
}
