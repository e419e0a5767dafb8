/*
 * Converts sound between two stream formats by feeding a chain of decoder, mix, rate change and
 * encoder as the client pulls packets. Begin opens the chain first, and UpdateFormats and
 * UpdateMix then work from what the open chain reports. Pull calls FeedChain until enough encoded
 * bytes wait in the chain's queue; FeedChain asks the client's callback for input and hands it to
 * WritePackets. The end of the input is remembered between pulls until Flush.
 */
#include "standin/sound/audio_converter.h"

#include <cmath>

#include "standin/sound/channel_levels.h"
#include "standin/sound/known_formats.h"
#include "support/byte_reader.h"

namespace {

// An unknown format gives false here, so it goes to the chain as it is and fails to open there.
bool LacksCodec(const StreamFormatRecord& format) {
  const KnownFormat* const known = FindKnownFormat(format.format);
  return known && known->PacketsVary();
}

// What has no codec lets linear PCM take its place in the chain, which is never pulled then.
StreamFormatRecord ChainFormatOf(const StreamFormatRecord& format) {
  return LacksCodec(format) ? CanonicalFormat(format.sampleRate, format.channelsPerFrame) : format;
}

}  // namespace

// Writes the result only on success; the owner frees a half-opened converter on the other paths.
// Failures other than lack of memory become one status.
AudioStatus AudioConverterRecord::Open(const StreamFormatRecord& from, const StreamFormatRecord& to,
                                       AudioConverter* result) {
  OwnedObject<AudioConverterRecord> converter(NewObject<AudioConverterRecord>());
  if (!converter) return kOutOfMemory;
  if (const Status status = converter->Begin(from, to))
    return status == kOutOfMemory ? kOutOfMemory : kCannotConvertAudio;
  *result = converter.release();
  return kSuccess;
}

Status AudioConverterRecord::Begin(const StreamFormatRecord& from, const StreamFormatRecord& to) {
  input_ = from;
  output_ = to;
  // Must be noted before the rate is resolved, as the 0 in output_ is overwritten below.
  followsInputRate_ = to.sampleRate == 0;
  // Reads input_ and output_, so both have to be set by now.
  const std::optional<f64> rate = OutputRateFor(to.sampleRate);
  if (!rate || (!IsPcm(to) && to.channelsPerFrame > kMostCodedChannels)) return kBadSoundFormat;
  output_.sampleRate = *rate;

  older_.reset(NewObject<SoundConverterRecord>());
  if (!older_) return kOutOfMemory;
  if (const Status status = Chain().Open(ChainFormatOf(input_), ChainFormatOf(output_)))
    return status;
  // The decoder decides how many channels reach the mix, so the layouts are made from its count
  // and not from the client's.
  input_.channelsPerFrame = Chain().Decoder().Format().channelsPerFrame;
  inputLayout_ = ChannelLayout::Usual(input_.channelsPerFrame);
  outputLayout_ = ChannelLayout::Usual(output_.channelsPerFrame);
  UpdateFormats();
  return UpdateMix();
}

// A rate of 0 follows the input, as far as the output's format can.
std::optional<f64> AudioConverterRecord::OutputRateFor(f64 asked) const {
  const KnownFormat* const known = FindKnownFormat(output_.format);
  const AudioRateRange range =
      known && known->rates.maximum != 0 ? known->rates : AudioRateRange{kLowestRate, kHighestRate};
  // AAC ends at 48000, so 96000 Hz input with an asked rate of 0 gives 48000.
  if (asked == 0) return std::clamp(input_.sampleRate, range.minimum, range.maximum);
  // A rate that is asked for outright is refused, not clamped. NaN fails the comparisons and is
  // refused too.
  return asked >= range.minimum && asked <= range.maximum ? std::optional(asked) : std::nullopt;
}

Status AudioConverterRecord::UpdateMix() {
  return Chain().SetMix(MixBetween(inputLayout_, outputLayout_));
}

// The formats say what the chain really does.
void AudioConverterRecord::UpdateFormats() {
  FillOutPcm(input_);
  if (!IsPcm(input_) && !CompleteKnownFormat(input_) &&
      Chain().Decoder().Format().framesPerPacket == 0)
    SetPackets(input_, Chain().Decoder().Packet());
  // The encoder holds the rate in force, also after a later change of rate.
  output_.sampleRate = Chain().Encoder().Format().sampleRate;
  FillOutPcm(output_);
  if (!IsPcm(output_) && !CompleteKnownFormat(output_))
    SetPackets(output_, Chain().Encoder().Packet());
}

AudioStatus AudioConverterRecord::Pull(AudioConverterInputProc input, void* refCon,
                                       u32& packetCount, SoundBufferList& output) {
  // Zeroed at once, so that each early return reports no packets.
  const u32 asked = std::exchange(packetCount, 0);
  if (LacksCodec(input_) || LacksCodec(output_)) return kCannotConvertAudio;
  const std::optional<u32> room = PacketsIn(output, output_);
  if (!room) return kBadParameter;
  const u32 wanted = std::min(asked, *room);
  // No packets would be taken for the end.
  if (wanted == 0 && asked > 0) return kBadParameter;

  // The queue is interleaved, while bytesPerPacket counts one buffer: three separate f32 channels
  // take 4 * 3 = 12 bytes.
  const std::size_t packetBytes = std::size_t{output_.bytesPerPacket} * output.count;
  Queue<u8>& made = Chain().Made();
  const auto ready = [&] {
    return static_cast<u32>(std::min<std::size_t>(made.Waiting().size() / packetBytes, wanted));
  };
  AudioStatus status = kSuccess;
  while (status == kSuccess && !inputHasEnded_ && ready() < wanted)
    status = FeedChain(input, refCon, wanted - ready());

  // Also reached after a failure, so packets made before it are still handed out with the status.
  packetCount = ready();
  StoreInterleaved(made.Waiting().first(packetCount * packetBytes), output_, output, 0);
  SetByteSizes(output, output_, packetCount);
  // Dropped last, as the bytes stored above are a view into the queue. What is left waits for the
  // next pull.
  made.Drop(packetCount * packetBytes);
  return status;
}

AudioStatus AudioConverterRecord::FeedChain(AudioConverterInputProc input, void* refCon,
                                            u32 missingPackets) {
  // An estimate, which Pull corrects by asking again: one missing packet of 64 frames at 32000 Hz
  // needs 96 frames at 48000 Hz, or two input packets of 64 frames.
  const f64 frames =
      f64(missingPackets) * output_.framesPerPacket * input_.sampleRate / output_.sampleRate;
  u32 packets = static_cast<u32>(
      std::clamp<f64>(std::ceil(frames / std::max(input_.framesPerPacket, 1u)), 1, INT32_MAX));
  SoundBufferList& given = given_.For(input_);
  PacketDescription* descriptions = nullptr;
  if (const AudioStatus status = input(this, &packets, &given, &descriptions, refCon))
    return status;
  // Success with no packets is the end; a failed callback leaves the flag alone, so a later pull
  // asks again.
  inputHasEnded_ = packets == 0;
  return inputHasEnded_ ? Chain().End() : WritePackets(given, packets, descriptions);
}

Status AudioConverterRecord::WritePackets(SoundBufferList& given, u32 packets,
                                          const PacketDescription* descriptions) {
  const std::span<const u8> bytes = GivenBytes(given.buffers[0].data, given.buffers[0].byteSize);
  if (bytes.empty()) return kBadParameter;
  if (descriptions && !IsPcm(input_)) {
    for (const PacketDescription& description : std::span(descriptions, packets)) {
      ByteReader reader(bytes);
      // The clamp keeps a 64-bit offset from wrapping into the buffer where size_t is narrower.
      reader.Seek(static_cast<std::size_t>(std::min<u64>(description.startOffset, SIZE_MAX)));
      const std::span<const u8> packet = reader.Take(description.byteSize);
      if (const Status status = reader.Ok() ? Chain().Write(packet) : kBadParameter) return status;
    }
    return kSuccess;
  }
  // DV goes in as the whole buffer, whatever packet count the client gave.
  if (IsDvSound(input_.format)) return Chain().Write(bytes);
  // The client's count is capped by what its buffers hold.
  const u32 held = std::min(packets, PacketsIn(given, input_).value_or(0));
  return held > 0 ? Chain().Write(Interleaved(given, input_, held, interleaved_)) : kBadParameter;
}

void AudioConverterRecord::Flush() {
  Chain().Flush();
  // Without this, Pull would not ask the client for input again.
  inputHasEnded_ = false;
}
