/*
 * Turns one sound format into another by pulling: Open settles the channel levels, opens a decoder
 * and a mixer where the source needs them, and then the encoder. Nothing is converted until Pull
 * asks the encoder for packets. The encoder calls back for its input, either through
 * SupplyDecoded, which runs decoder and mixer, or straight from the source's procedure. The
 * callbacks of this class find it by its address, so a chain has to stay in place while it is in
 * use. Pull relies on the largest packet size that a successful Open leaves behind.
 */
#include "export/sound/audio_chain.h"

#include <algorithm>

#include "support/no_throw.h"

namespace exporting {
namespace {

Status WriteProperty(AudioConverter converter, FourCC id, std::size_t size, const void* value) {
  return HostAudioStatusToError(
      HostAudioConverterWriteProperty(converter, id, static_cast<u32>(size), value));
}

template <class Value>
Status ReadProperty(AudioConverter converter, FourCC id, Value& value) {
  u32 size = sizeof value;
  return HostAudioStatusToError(HostAudioConverterReadProperty(converter, id, &size, &value));
}

// Both quality settings are wishes: a converter that refuses them is used all the same, and only a
// lack of memory counts as failure.
Status OpenConverter(const StreamFormatRecord& from, const StreamFormatRecord& to, u32 quality,
                     AudioConverter* converter) {
  if (const AudioStatus status = HostAudioConverterOpen(&from, &to, converter))
    return HostAudioStatusToError(status);
  MemoryWatch watch;
  for (const FourCC id : {'srcq', 'cdqu'})
    watch(WriteProperty(*converter, id, sizeof quality, &quality));
  return watch.Failure();
}

}  // namespace

Status AudioChain::Open(const StreamSound& source, KWObject codecSettings, StreamSound& output) {
  source_ = source.format;
  MixLevels levels;
  if (const Status status = levels.Choose(source, output)) return status;

  const StreamFormatRecord* encoderInput = &source_;
  // The mixer takes only the canonical format, so even linear PCM goes through a decoder when
  // levels change. Stereo PCM mixed to mono takes all three steps; stereo PCM to stereo with
  // unchanged levels is read by the encoder directly.
  if (source_.format != 'lpcm' || !levels.ChangesNothing()) {
    HostFillCanonicalFormat(&decoded_, source_.sampleRate, source_.channelsPerFrame);
    encoderInput = &decoded_;
    if (const Status status = OpenConverter(source_, decoded_, output.quality, decoder_.Out()))
      return status;
    // A decoder that refuses the cookie may still decode without it, so only a lack of memory ends
    // the opening here.
    if (source_.format != 'lpcm' && !source.cookie.empty() &&
        WriteProperty(decoder_.Get(), 'dmgc', source.cookie.size(), source.cookie.data()) ==
            kOutOfMemory)
      return kOutOfMemory;
  }
  if (!levels.ChangesNothing()) {
    if (const Status status = mixer_.emplace().Open(source_.sampleRate, levels)) return status;
    encoderInput = &mixer_->OutputFormat();
  }
  if (const Status status =
          OpenConverter(*encoderInput, output.format, output.quality, encoder_.Out()))
    return status;
  if (const Status status = ConfigureEncoder(codecSettings, output)) return status;

  constexpr u32 kRoomForUnknownPacket = 65536;
  output_ = output.format;
  largestPacket_ = output_.bytesPerPacket;
  // A size of 0 means that packets vary. The status is ignored because a size that is still 0 gets
  // the fixed room on the next line.
  if (largestPacket_ == 0) ReadProperty(encoder_.Get(), 'xops', largestPacket_);
  if (largestPacket_ == 0) largestPacket_ = kRoomForUnknownPacket;
  // AudioConverterWriter::Convert divides by the frames per packet, so an output without them is
  // refused here.
  return output_.framesPerPacket != 0 ? kSuccess : kBadSampleDescription;
}

// Tries the codec's settings first. If the encoder refuses them for another reason than memory,
// the cookie is used instead, and must be accepted. The format is then read back, since the cookie
// can change it, but a changed sample rate is an error: the writer has reported the earlier one
// already.
Status AudioChain::ConfigureEncoder(KWObject codecSettings, StreamSound& output) {
  if (codecSettings) {
    const Status status =
        WriteProperty(encoder_.Get(), 'acps', sizeof codecSettings, &codecSettings);
    if (status == kSuccess || status == kOutOfMemory) return status;
  }
  // What stands in the settings of linear PCM, its byte order, is in the format already.
  if (output.cookie.empty() || output.format.format == 'lpcm') return kSuccess;

  const f64 sampleRate = output.format.sampleRate;
  if (const Status status =
          WriteProperty(encoder_.Get(), 'cmgc', output.cookie.size(), output.cookie.data()))
    return status;
  if (const Status status = ReadProperty(encoder_.Get(), 'acod', output.format)) return status;
  return output.format.sampleRate == sampleRate ? kSuccess : kBadParameter;
}

Status AudioChain::Pull(u32 count, Packets& packets) {
  constexpr u32 kMostBytes = 1 << 24;
  // Keeps the buffer within 16 MiB, and so the product below within 32 bits, but asks for at least
  // one packet. With room for 65536 bytes each, a call gets at most 256 packets.
  count = std::max(std::min(count, kMostBytes / largestPacket_), 1u);
  const bool varies = output_.bytesPerPacket == 0;
  outputPackets_.resize(varies ? count : 0);
  // The count goes in as the most packets wanted and comes back as the number made, which is 0 at
  // the end.
  if (const AudioStatus status = HostAudioConverterPull(
          encoder_.Get(), decoder_ ? SupplyDecoded : input_, decoder_ ? this : inputRefCon_, &count,
          outputBuffers_.Prepare(output_, count * largestPacket_),
          varies ? outputPackets_.data() : nullptr))
    return AsFailure(HostAudioStatusToError(status));
  packets = {outputBuffers_.FirstBuffer(), count,
             std::span(outputPackets_).first(varies ? count : 0)};
  return kSuccess;
}

AudioStatus AudioChain::SupplySource(AudioConverter, u32* packets, SoundBufferList* list,
                                     PacketDescription** descriptions, void* refCon) {
  AudioChain& chain = *static_cast<AudioChain*>(refCon);
  const u32 packetBytes = chain.source_.bytesPerPacket;
  std::span<const u8> sample;
  // A sample shorter than one packet would count as 0 packets, which the converter takes for the
  // end of the sound, so it is skipped. Where packets vary, the packet size is 0 and no sample is
  // skipped.
  do sample = chain.supply_();
  while (!sample.empty() && sample.size() < packetBytes);

  const u32 size = static_cast<u32>(sample.size());
  list->buffers[0] = {chain.source_.channelsPerFrame, size, const_cast<u8*>(sample.data())};
  *packets = packetBytes != 0 ? size / packetBytes : size != 0;
  // Where packets vary, the whole sample is one packet. Its description is a member because the
  // converter reads it after this call has returned.
  if (packetBytes == 0 && descriptions) *descriptions = &(chain.sourcePacket_ = {0, 0, size});
  return kSuccess;
}

AudioStatus AudioChain::SupplyDecoded(AudioConverter, u32* frames, SoundBufferList* list,
                                      PacketDescription**, void* chain) {
  // The host calls this procedure, and exceptions such as the std::bad_alloc of Prepare must not
  // pass through its code.
  return WithoutThrowing([&] { return static_cast<AudioChain*>(chain)->Decode(*frames, *list); });
}

// Gives the encoder fewer frames than it wants if need be: a request for 10000 without a mixer
// yields at most 4096. That is no end, as only 0 frames are. With a mixer, the limit is what it
// can render in one go.
Status AudioChain::Decode(u32& frames, SoundBufferList& list) {
  constexpr u32 kPortion = 4096;
  frames = std::min(frames, mixer_ ? mixer_->MostFrames() : kPortion);
  SoundBufferList& decoded = *decodedBuffers_.Prepare(decoded_, frames * decoded_.bytesPerFrame);
  if (const AudioStatus status =
          HostAudioConverterPull(decoder_.Get(), input_, inputRefCon_, &frames, &decoded, nullptr))
    return HostAudioStatusToError(status);

  // The decoder has set the frames to what it really made. At the end the buffers are emptied and
  // the mixer is not run.
  if (frames == 0)
    for (SoundBuffer& buffer : BuffersOf(list)) buffer = {buffer.channels, 0, nullptr};
  else if (mixer_)
    return mixer_->Mix(decoded, frames, list);
  else
    PointAtBuffers(list, decoded);
  return kSuccess;
}

}  // namespace exporting
