/*
 * Builds a chain of host sound components that turns added sources into the output format, and
 * hands the result on in whole packets. Open settles what the mixer has to deliver, puts a
 * compressor before it where one is opened, and then finds the packet sizes by which Pull counts.
 * Sources are added to the head of the chain, so Open has to come first. Pull fetches one record
 * at a time from the head and keeps what is unused of it in made_ between calls. At the first end,
 * a format with longer packets gets some silence as a further source, to push out its last packet.
 */
#include "formats/sound/older/output_stage.h"

#include "host/handle_bytes.h"
#include "host/movies.h"
#include "host/sound_component_calls.h"
#include "settings/sound_compressors.h"

namespace soundfile::older {
namespace {

constexpr u32 kMostFramesAtOnce = 32767;
// What a compressor takes, among the flags with which it is registered.
constexpr u32 kTakesUnsignedBytes = 1, kTakes16Bits = 4;

Status Narrowed(ComponentResult result) { return static_cast<Status>(result); }

}  // namespace

Status OutputStage::Open(const CodecParameters& sound) {
  output_ = {SoundBufferRecord::kDescribesOutput,
             sound.format,
             static_cast<u16>(sound.channels),
             static_cast<u16>(sound.sampleSize),
             sound.sampleRate,
             kMostFramesAtOnce,
             nullptr,
             0};
  SoundBufferRecord mixed = output_;
  OwnedInstance compressor;
  // The compressor comes before the mixer, as it decides through `mixed` what the mixer is opened
  // to deliver. Without one, `mixed` stays equal to the output.
  if (const Status status = OpenCompressor(compressor, mixed)) return status;
  if (const Status status = HostSoundMixerOpen(&mixed, 0, head_.Out())) return status;
  // Head and mixer are the same until Connect puts a compressor in front; FindPackets tells by
  // this whether there is one.
  mixer_ = head_.Get();
  if (compressor)
    if (const Status status = Connect(std::move(compressor), sound.settings.Get())) return status;
  return FindPackets();
}

// Changes `mixed` to what that component takes.
Status OutputStage::OpenCompressor(OwnedInstance& compressor, SoundBufferRecord& mixed) const {
  if (output_.format == 'raw ') return kSuccess;
  const bool isSigned = output_.format == 'twos' || output_.format == 'sowt';
  // Signed bytes are made from the mixer's unsigned ones by a converter.
  if (isSigned && output_.sampleSize == 8) {
    mixed.format = 'raw ';
    return HostComponentOpenDefaultOut('sift', 'conv', compressor.Out());
  }
  // A missing component is no failure for signed samples: `mixed` is still the output format, so
  // the mixer makes them itself. For other formats it is one.
  if (const Status status = HostComponentOpenDefaultOut('scom', output_.format, compressor.Out()))
    return isSigned && status == kNoComponent ? kSuccess : status;
  ComponentSpec spec{};
  HostComponentGetDescription(compressor.Get(), &spec);
  // 16 bits are preferred: flags of 5 or 4 give 'sowt' with 16 bits, 1 gives 'raw ' with 8, and 0
  // gives 'twos' with 8.
  mixed.sampleSize = spec.flags & kTakes16Bits ? 16 : 8;
  mixed.format = spec.flags & kTakes16Bits          ? 'sowt'
                 : spec.flags & kTakesUnsignedBytes ? 'raw '
                                                    : 'twos';
  return kSuccess;
}

Status OutputStage::Connect(OwnedInstance compressor, Handle settings) {
  SoundBufferRecord* actual = nullptr;
  if (const Status status =
          Narrowed(CallSoundComponentSetOutput(compressor.Get(), &output_, &actual)))
    return status;
  settings::TellCompressor(compressor.Get(), HandleBytes(settings), output_.sampleRate,
                           output_.channels);
  if (const Status status = Narrowed(CallSoundComponentSetSource(compressor.Get(), 0, mixer_)))
    return status;
  // The compressor becomes the head and closes the mixer with itself, so the mixer is given up
  // here without being closed. On the returns above, head_ still owns it.
  head_.Take();
  head_.Reset(compressor.Take());
  return kSuccess;
}

Status OutputStage::FindPackets() {
  packets_.recordSize = sizeof packets_;
  // A compressor may know its packets better than the host's table, which serves where there is
  // none or it does not answer. Its answer is for one channel: 34 bytes a packet become 68 for
  // stereo.
  if (head_.Get() != mixer_ &&
      CallSoundComponentGetInfo(head_.Get(), 0, 'cmfa', &packets_) == kSuccess)
    packets_.bytesPerFrame = packets_.bytesPerPacket * output_.channels;
  else if (const Status status = HostSoundCompressionInfo(-1, output_.format, output_.channels,
                                                          output_.sampleSize, &packets_))
    return status;
  // TakePackets divides by both values, and Pull would not end with packets of no bytes.
  const bool isUsable = packets_.recordSize == sizeof packets_ && packets_.bytesPerFrame != 0 &&
                        packets_.samplesPerPacket != 0;
  return isUsable ? kSuccess : kBadParameter;
}

Status OutputStage::AddSource(SoundParameterRecord& record, u32& sourceId) {
  if (const Status status = Narrowed(CallSoundComponentAddSource(head_.Get(), &sourceId)))
    return status;
  const Status status = Narrowed(CallSoundComponentStartSource(head_.Get(), sourceId, &record, 0));
  // The caller gets the status of the start, not that of the removal.
  if (status != kSuccess) CallSoundComponentRemoveSource(head_.Get(), sourceId);
  return status;
}

Status OutputStage::Pull(ByteWriter& writer) {
  while (!hasEnded_ && writer.Remaining() >= packets_.bytesPerFrame) {
    // A rest of less than a packet counts as used up, and the next buffer takes its place.
    if (made_ && made_->sampleCount >= packets_.samplesPerPacket)
      TakePackets(*made_, packets_, output_.channels, writer);
    else if (const Status status = NextBuffer())
      return status;
  }
  return kSuccess;
}

Status OutputStage::NextBuffer() {
  // Forgotten first, so that a failing call leaves no old record to take packets from.
  made_ = nullptr;
  SoundBufferRecord* made = nullptr;
  if (const Status status = Narrowed(CallSoundComponentGetSourceData(head_.Get(), &made)))
    return exporting::AsFailure(status);
  const bool endWasHandedOn = !made || !made->buffer;
  // This returns with made_ null and hasEnded_ false, so Pull goes round again and asks the head
  // anew. Once padding_ is set, the next end is the real one.
  if (endWasHandedOn && packets_.samplesPerPacket > 1 && !padding_) return CompleteLastPacket();
  hasEnded_ = endWasHandedOn || made->sampleCount < packets_.samplesPerPacket;
  made_ = made;
  return kSuccess;
}

// A compressor that merely hands on the end keeps the packet that it has begun. Silence of one
// frame less than a packet fills that, and makes none where none was begun.
Status OutputStage::CompleteLastPacket() {
  // A member, because the host goes on reading the record after this returns. With packets of 64
  // frames it holds 63: one begun frame makes 64 and thus a packet, none makes 63 and no packet.
  SoundParameterRecord& silence = padding_.emplace();
  silence.recordSize = sizeof silence;
  silence.data = {0, 'raw ', 1, 8, output_.sampleRate, packets_.samplesPerPacket - 1u, nullptr, 0};
  silence.rateMultiplier = kNormalRate;
  u32 sourceId;
  return AddSource(silence, sourceId);
}

void TakePackets(SoundBufferRecord& made, const PacketFormatInfo& packets, u16 channels,
                 ByteWriter& writer) {
  // 1000 frames in packets of 64 give 15 packets if the writer has room; 40 frames stay in the
  // record.
  const u32 count = static_cast<u32>(std::min<std::size_t>(
      made.sampleCount / packets.samplesPerPacket, writer.Remaining() / packets.bytesPerFrame));
  made.sampleCount -= count * packets.samplesPerPacket;
  const auto take = [&made](u32 bytes) {
    // Moves the record's own pointer on, so the next call begins where this one stopped.
    return std::span<const u8>(std::exchange(made.buffer, made.buffer + bytes), bytes);
  };
  if (made.channels >= channels) return writer.Bytes(take(count * packets.bytesPerFrame));
  // Each packet of the single channel is written once per output channel, which interleaves them
  // packet by packet.
  for (u32 i = 0; i < count; ++i) {
    const std::span<const u8> packet = take(packets.bytesPerPacket);
    for (u16 channel = 0; channel < channels; ++channel) writer.Bytes(packet);
  }
}

}  // namespace soundfile::older
