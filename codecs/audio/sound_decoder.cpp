/*
 * Turns packets pulled from the source into PCM, a whole number of packets a call. GetSourceData
 * keeps the source's record in held between calls, so that a large buffer is worked off piece by
 * piece. SetOutput sets the frame limit that sizes the pieces, while SetUp and Decode of the
 * derived class do what depends on the format.
 */
#include "codecs/audio/sound_decoder.h"

#include <algorithm>

namespace audio {

ComponentResult SoundDecoder::GetSourceData(SoundBufferRecord** record) {
  // What is left of a buffer may be less than a packet, which nothing can decode.
  do {
    if (!held || held->sampleCount < packet_.samplesPerPacket) {
      if (const ComponentResult error = PullSource()) return error;
      if (!held) return kBadParameter;
    }
    if (!held->buffer || held->sampleCount == 0 || held->format == output.format)
      return PassOn(record);
    if (const ComponentResult error = SetUp()) {
      // Dropped, so that the next call goes on with another record instead of failing on this one
      // again.
      held = nullptr;
      return error;
    }
    LimitHeldFrames(packet_.samplesPerPacket, packet_.bytesPerFrame);
  } while (held->sampleCount < packet_.samplesPerPacket);

  const u32 heldPackets = held->sampleCount / packet_.samplesPerPacket;
  // At least one packet: a limit of 100 frames with packets of 249 would otherwise give 100 / 249
  // = 0 and never get on.
  const u32 packets = std::min(heldPackets, std::max(frameLimit_ / packet_.samplesPerPacket, 1u));
  const u32 frames = packets * packet_.samplesPerPacket;
  const u32 bytes = packets * packet_.bytesPerFrame;

  // A source that plays backwards wants the last frames first; the rest stays where it is.
  u8* const rest = held->buffer;
  std::span<const u8> taken = TakeHeldFrames(frames, bytes);
  if (held->flags & SoundBufferRecord::kBackwards) {
    // With 5 packets held and 2 taken, these are the fourth and fifth, and the buffer goes back to
    // its start for the other 3.
    taken = {rest + (heldPackets - packets) * packet_.bytesPerFrame, bytes};
    held->buffer = rest;
  }

  DescribeOutput();
  Decode(taken, pcm_);
  return HandOut(pcm_.data(), frames, record);
}

ComponentResult SoundDecoder::SetOutput(const SoundBufferRecord& requested,
                                        SoundBufferRecord** actual) {
  const bool canMake = (requested.sampleSize == 8 && requested.format == 'raw ') ||
                       (requested.sampleSize == 16 && requested.format == 'sowt');
  if (!canMake) return Refuse(actual);
  frameLimit_ =
      requested.sampleCount == 0 ? mostFrames_ : std::min(requested.sampleCount, mostFrames_);
  return Accept(requested);
}

ComponentResult SoundDecoder::GetInfo(FourCC type, void* value) {
  if (type != 'cmfa') return kSoundInfoUnknown;
  *static_cast<PacketFormatInfo*>(value) = packet_;
  return 0;
}

}  // namespace audio
