/*
 * Wraps a sound chain in the older interface of fixed records, settings and packet counts. Run
 * pushes the client's bytes into the chain and Pull fetches them through a procedure; both hand
 * out finished packets through Deliver, and Finish ends the chain for the last of them. Settings
 * go to the decoder, the encoder or the chain itself. A failure is remembered beside the sound, so
 * that packets made before it still reach the client.
 */
#include "standin/sound/sound_conversion.h"

#include "codecs/dv/audio_decoder.h"
#include "standin/memory/objects.h"
#include "standin/sound/channel_levels.h"
#include "standin/sound/wave_settings.h"
#include "support/numbers.h"

namespace {

constexpr f64 kAnyRate = 44100;      // between two sides that name none
constexpr u32 kMostPacketsHeld = 6;  // by an encoder that looks ahead, with one that is begun

// More than 16 bits a sample, whether the format code says so or the sample size does.
bool IsWide(const SoundBufferRecord& sound) {
  return IsWidePcmCode(sound.format) || (IsPlainPcmCode(sound.format) && sound.sampleSize > 16);
}

// Wide linear PCM has codecs of its own. They pass through 16 bits and two channels, so this host
// does without them where that would lose something.
StreamFormatRecord FormatOf(const SoundBufferRecord& side, const SoundBufferRecord& other) {
  // A side without a rate borrows the other's, so no rate change arises between them.
  const u32 fixed = side.sampleRate != 0 ? side.sampleRate : other.sampleRate;
  const f64 rate = fixed != 0 ? RateOfFixed(fixed) : kAnyRate;
  // Here the codec is used: the other side is not wide and there are at most two channels, so its
  // limits cost nothing. The zeros leave the layout to the codec. Between two wide sides the
  // linear description is used instead.
  if (IsWidePcmCode(side.format) && !IsWide(other) && side.channels <= 2)
    return {rate, side.format, 0, 0, 0, 0, side.channels, 0, 0};
  return FormatOfCode(side.format, rate, side.channels, side.sampleSize);
}

}  // namespace

Status SoundConverterRecord::Open(const SoundBufferRecord& input, const SoundBufferRecord& output,
                                  SoundConverter* result) {
  // Owned until the release below, so each early return frees the converter.
  OwnedObject<SoundConverterRecord> converter(NewObject<SoundConverterRecord>());
  if (!converter) return kOutOfMemory;
  const Status status = converter->chain.Open(FormatOf(input, output), FormatOf(output, input));
  if (status != kSuccess) return status == kBadSoundFormat ? kBadParameter : status;
  // Comes after opening, since the mix is built from the channels of the chain's decoder.
  converter->SetChannels(output.channels);
  converter->hasInputRate_ = input.sampleRate != 0;
  *result = converter.release();
  return kSuccess;
}

Status SoundConverterRecord::SetChannels(u32 channels) {
  if (!AreUsableChannels(channels)) return kBadParameter;
  return chain.SetMix(MixBetween(ChannelLayout::Usual(chain.Decoder().Format().channelsPerFrame),
                                 ChannelLayout::Usual(channels)));
}

Status SoundConverterRecord::SetSetting(FourCC id, void* value) {
  switch (id) {
    case 'cvbr':
      return chain.Decoder().Codec().SetInfo(id, value);
    case 'optd':
      return chain.Encoder().Codec().SetInfo(id, value);
    case 'srcx':
      // Ends the chain once and keeps a failure, so a repeated call gives the same answer without
      // ending it again.
      if (failure_ == kSuccess) failure_ = chain.End();
      return failure_;
    case 'wave':
      return value ? chain.SetInputSettings(WaveSettingsAt(value)) : kBadParameter;
    case 'evaw':
      return value ? chain.SetOutputSettings(WaveSettingsAt(value)) : kBadParameter;
    case 'cpct':
      return value ? SetChannels(*static_cast<u32*>(value)) : kBadParameter;
    case 'cprt':
      if (!value) return kBadParameter;
      // If the input named no rate it follows the output, so a new output rate changes nothing and
      // counts as accepted.
      if (*static_cast<u32*>(value) == 0 || !hasInputRate_) return kSuccess;
      return chain.SetOutputRate(RateOfFixed(*static_cast<u32*>(value)));
    default:
      return kSoundInfoUnknown;
  }
}

Status SoundConverterRecord::GetSetting(FourCC id, void* value) {
  SoundCodec& encoder = chain.Encoder().Codec();
  if (id == 'optd') return encoder.GetInfo(id, value);
  // The packet size is told only when the output side has a codec; 'optd' above is passed on
  // without that check.
  if (id != 'cmxp' || !encoder) return kSoundInfoUnknown;
  *static_cast<u32*>(value) = chain.Encoder().Packet().bytes;
  return kSuccess;
}

Status SoundConverterRecord::BufferSizes(u32 inputBudget, u32* inputFrames, u32* inputBytes,
                                         u32* outputBytes) {
  const PacketSize in = chain.Decoder().Packet(), out = chain.Encoder().Packet();
  // Both are divisors below.
  if (in.bytes == 0 || out.frames == 0) return kBadSoundFormat;
  // Steps of DV sound are frames of the smaller kind; the rest of a larger one comes with the next.
  constexpr PacketSize kDvFrame{dv::kMostAudioSamples, dv::FrameBytes(dv::System::k525x60)};
  const PacketSize unit = IsDvSound(chain.Decoder().Format().format) ? kDvFrame : in;
  // Only whole steps are offered: a budget of 10001 bytes of 16-bit stereo gives 2500 steps, 10000
  // bytes and 2500 input packets.
  const u32 units = inputBudget / unit.bytes;
  *inputBytes = units * unit.bytes;
  *inputFrames = *inputBytes / in.bytes;

  // The same room takes what the stages still hold at the end.
  const f64 from = chain.Decoder().Format().sampleRate, to = chain.Encoder().Format().sampleRate;
  // Input frames are scaled to the output rate, and what the rate change may hold back is added.
  // With 2500 frames at equal rates, nothing held and 64 frames a packet, that is 39 packets plus
  // the 6 extra. The result also becomes the limit that Deliver keeps to.
  const u64 frames =
      static_cast<u64>(f64(units) * unit.frames * to / from) + RateChange::MostFramesHeld(from, to);
  *outputBytes = room_ = Saturate<u32>((frames / out.frames + kMostPacketsHeld) * out.bytes);
  return kSuccess;
}

Status SoundConverterRecord::Run(const void* input, u32 inputFrames, void* output,
                                 u32* outputFrames, u32* outputBytes) {
  const std::size_t bytes = std::size_t{inputFrames} * chain.Decoder().Packet().bytes;
  // After a failure nothing more is written, but Deliver still empties what was made before.
  if (failure_ == kSuccess) failure_ = chain.Write({static_cast<const u8*>(input), bytes});
  return Deliver(output, outputFrames, outputBytes);
}

Status SoundConverterRecord::Pull(SoundSourceFillProc fill, void* refCon, void* output,
                                  u32 outputSize, u32* outputBytes, u32* outputFrames,
                                  u32* outputFlags) {
  // The client states its room with each call here, which replaces any limit from BufferSizes.
  room_ = outputSize;
  bool isDry = false;
  // Asks for records until enough bytes wait to fill the buffer. Running dry does not end the
  // chain: what its stages hold comes out only by 'srcx' or Finish, and the next call may ask the
  // procedure again.
  while (!isDry && failure_ == kSuccess && chain.Made().Waiting().size() < outputSize) {
    SoundBufferRecord* sound = nullptr;
    // The order of the tests matters, as the record may be read only after the procedure has
    // supplied one.
    isDry = !fill || !fill(&sound, refCon) || !sound || !sound->buffer || sound->sampleCount == 0;
    if (!isDry) failure_ = WriteRecord(*sound);
  }
  const Status status = Deliver(output, outputFrames, outputBytes);
  // Until the client was asked in vain, it may have more itself.
  *outputFlags = isDry && chain.Made().Waiting().empty() ? 0u : kMoreSoundIsHeld;
  return status;
}

Status SoundConverterRecord::Finish(void* output, u32* outputFrames, u32* outputBytes) {
  // A remembered failure is returned and cleared, and the chain is then not ended. Otherwise its
  // stages are emptied into the queue before delivery.
  const Status status = failure_ != kSuccess ? std::exchange(failure_, kSuccess) : chain.End();
  Deliver(output, outputFrames, outputBytes);
  return status;  // nobody asks again
}

Status SoundConverterRecord::WriteRecord(const SoundBufferRecord& sound) {
  // The number of its samples does not tell how many bytes DV sound has.
  if (IsDvSound(chain.Decoder().Format().format)) {
    const u32* const bytes = BytesLeftIn(sound);
    return bytes ? chain.Write({sound.buffer, *bytes}) : kBadParameter;
  }
  const PacketSize packet = chain.Decoder().Packet();
  if (packet.frames == 0) return kBadSoundFormat;
  // Counts whole packets: 640 frames at 64 a packet are 10 of them.
  const std::size_t packets = FramesIn(sound, packet.frames, packet.bytes) / packet.frames;
  return chain.Write({sound.buffer, packets * packet.bytes});
}

// Hands out the whole packets that there is room for; the others wait for the next call.
Status SoundConverterRecord::Deliver(void* output, u32* frames, u32* bytes) {
  const std::span<const u8> made = chain.Made().Waiting();
  // At least 1, so that an encoder without a packet size does not cause a division by zero.
  const u32 packetBytes = std::max(chain.Encoder().Packet().bytes, 1u);
  *frames = static_cast<u32>(std::min<std::size_t>(made.size(), room_) / packetBytes);
  *bytes = *frames * packetBytes;
  // Must precede the drop, because the span views the queue's own bytes. With 1000 bytes waiting,
  // room for 700 and packets of 68, 10 packets or 680 bytes go out and 320 stay.
  std::ranges::copy(made.first(*bytes), static_cast<u8*>(output));
  chain.Made().Drop(*bytes);
  // A failure is told only by a call that delivers nothing, and is cleared by being told.
  return *bytes == 0 ? std::exchange(failure_, kSuccess) : kSuccess;
}
