/*
 * Gathers PCM from source records of any size into whole packets and hands out up to
 * framesPerCall_ frames of them a call. GetSourceData encodes straight from the held record where
 * it can and otherwise fills partialPacket_ first. The held record, the frames waiting there and
 * an error put off in sourceError_ all outlast a call. SetUp runs when the held sound differs from
 * sound_, and must come before frames are taken, since it sets frameBytes_.
 */
#include "codecs/audio/sound_encoder.h"

#include <algorithm>
#include <bit>

#include "support/byte_order.h"

namespace audio {
namespace {

// A change of rate alone counts too, because packets made before it go out under the old
// description.
bool IsSameSound(const SoundBufferRecord& a, const SoundBufferRecord& b) {
  return a.format == b.format && a.channels == b.channels && a.sampleSize == b.sampleSize &&
         a.sampleRate == b.sampleRate;
}

}  // namespace

SoundEncoder::SoundEncoder(const PacketFormatInfo& packet, u32 framesPerCall, u16 sampleSizes)
    : packet_(packet), framesPerCall_(framesPerCall), sampleSizes_(sampleSizes) {
  output.format = packet.format;
  output.sampleSize = sampleSizes & 16 ? 16 : 8;
}

ComponentResult SoundEncoder::GetSourceData(SoundBufferRecord** record) {
  const u32 packetFrames = packet_.samplesPerPacket;
  if (sourceError_ != 0) return std::exchange(sourceError_, 0);
  u32 made = 0;
  while (made < framesPerCall_) {
    if (!held || (held->buffer && held->sampleCount == 0)) {
      const ComponentResult error = PullSource();
      if (!held && made == 0) return error != 0 ? error : kBadParameter;
      // Packets already made go out with success; the error waits for the next call, which returns
      // it once and clears it.
      sourceError_ = error;
      if (!held) break;
    }
    // What was made so far goes out first, and under its own description.
    const bool passesOn = !held->buffer || held->format == output.format;
    if (passesOn && made == 0) return PassOn(record);
    if (passesOn || held->sampleCount == 0) break;
    if (!IsSameSound(*held, sound_)) {
      if (made > 0) break;
      if (const ComponentResult error = SetUp()) return error;
    }
    LimitHeldFrames(1, frameBytes_);
    DescribeOutput();
    output.sampleSize = held->sampleSize;

    // Only while no frames wait in partialPacket_, as those came earlier and must be encoded
    // first.
    if (partialFrames_ == 0 && held->sampleCount >= packetFrames) {
      const u32 packets = std::min(held->sampleCount, framesPerCall_ - made) / packetFrames;
      Encode(TakeFrames(packets * packetFrames), RoomAfter(made));
      made += packets * packetFrames;
      break;
    }
    // With packets of 64 frames and buffers of 70 and 100, 6 frames wait after the first packet,
    // 58 complete the second and 42 wait again.
    const u32 frames = std::min(held->sampleCount, packetFrames - partialFrames_);
    std::ranges::copy(TakeFrames(frames), &partialPacket_[partialFrames_ * frameBytes_]);
    partialFrames_ += frames;
    if (partialFrames_ == packetFrames) {
      Encode({partialPacket_.data(), packetFrames * frameBytes_}, RoomAfter(made));
      made += packetFrames;
      partialFrames_ = 0;
    }
  }
  return HandOut(packets_.data(), made, record);
}

// Refuses what the conversion would misread, whatever the source calls it.
ComponentResult SoundEncoder::SetUp() {
  const SoundBufferRecord sound = *held;
  PacketFormatInfo pcm{};
  pcm.recordSize = sizeof pcm;
  ComponentResult error =
      HostSoundCompressionInfo(-1, sound.format, sound.channels, sound.sampleSize, &pcm);
  // The mask alone would let 24 bits through, since 24 & 8 is not 0, so the size must also be a
  // single bit.
  const bool sizeFits = std::has_single_bit(sound.sampleSize) && sound.sampleSize & sampleSizes_;
  if (error == 0 && (sound.channels < 1 || sound.channels > 2 || !sizeFits ||
                     pcm.samplesPerPacket != 1 || pcm.bytesPerPacket != sound.sampleSize / 8))
    error = kBadSoundFormat;
  if (error != 0) {
    held = nullptr;
    return error;
  }
  sound_ = sound;
  frameBytes_ = pcm.bytesPerPacket * sound.channels;
  packet_.bytesPerFrame = packet_.bytesPerPacket * sound.channels;
  // Frames of the former sound cannot share a packet with the new one and are given up.
  partialFrames_ = 0;
  return 0;
}

std::span<const u8> SoundEncoder::TakeFrames(u32 frames) {
  return InNativeForm(TakeHeldFrames(frames, frames * frameBytes_));
}

// 'twos' is big-endian. Both it and 'sowt' are signed in 8 bits, where 'raw ' is not.
std::span<const u8> SoundEncoder::InNativeForm(std::span<const u8> pcm) {
  const bool is8Bit = sound_.sampleSize == 8;
  if (sound_.format != 'twos' && !(sound_.format == 'sowt' && is8Bit)) return pcm;
  if (is8Bit)
    std::ranges::transform(pcm, native_.begin(), [](u8 sample) { return sample ^ 0x80; });
  else
    for (std::size_t i = 0; i < pcm.size(); i += 2) StoreLittle(&native_[i], LoadBig<u16>(&pcm[i]));
  // The result lies in native_ until the next call, so it has to be encoded or copied before that.
  // The 4096 bytes hold 1024 frames of two 16-bit channels.
  return std::span(native_).first(pcm.size());
}

std::span<u8> SoundEncoder::RoomAfter(u32 frames) {
  // The division is exact, since frames are made in whole packets: after 64 stereo frames of
  // 'ima4' it gives 64 / 64 * 68 = 68 bytes.
  return std::span(packets_).subspan(frames / packet_.samplesPerPacket * packet_.bytesPerFrame);
}

ComponentResult SoundEncoder::SetOutput(const SoundBufferRecord& requested,
                                        SoundBufferRecord** actual) {
  if (requested.format != packet_.format) return Refuse(actual);
  return Accept(requested);
}

ComponentResult SoundEncoder::GetInfo(FourCC type, void* value) {
  if (type != 'cmfa') return kSoundInfoUnknown;
  // Bytes a frame depend on the channels, which the caller knows.
  auto& info = *static_cast<PacketFormatInfo*>(value);
  info.recordSize = std::min<u32>(info.recordSize, sizeof info);
  info.format = packet_.format;
  info.compressionId = packet_.compressionId;
  info.samplesPerPacket = packet_.samplesPerPacket;
  info.bytesPerPacket = packet_.bytesPerPacket;
  info.bytesPerSample = packet_.bytesPerSample;
  return 0;
}

}  // namespace audio
