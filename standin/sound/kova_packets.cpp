/*
 * Codes one channel of interleaved 8-bit sound into packets by averaging groups of three or six
 * samples in one shared template.
 */
#include "standin/sound/kova_packets.h"

#include <cstring>

namespace {

constexpr u32 kPacketFrames = 6;
constexpr u32 kStateBytes = 128;

template <u32 packetBytes>
void Compress(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
              u32 channelCount, u32 channel) {
  constexpr u32 kGroup = kPacketFrames / packetBytes;
  // Frames beyond the last whole packet are dropped: 13 frames make 2 packets.
  const u32 bytes = frames / kPacketFrames * packetBytes;
  // Channels count from 1.
  samples += channel - 1;
  for (u32 i = 0; i < bytes; ++i) {
    u32 sum = 0;
    for (u32 k = 0; k < kGroup; ++k, samples += channelCount) sum += *samples;
    // The mean is rounded down: 10, 11 and 13 give 34 / 3 = 11.
    packets[i] = static_cast<u8>(sum / kGroup);
  }
  // The means do not depend on the state, which is copied before its first bytes take the last
  // packet.
  std::memmove(stateOut, stateIn, kStateBytes);
  if (bytes > 0) std::memcpy(stateOut, packets + bytes - packetBytes, packetBytes);
}

}  // namespace

void CompressKova3(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                   u32 channelCount, u32 channel) {
  Compress<2>(samples, packets, frames, stateIn, stateOut, channelCount, channel);
}

void CompressKova6(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                   u32 channelCount, u32 channel) {
  Compress<1>(samples, packets, frames, stateIn, stateOut, channelCount, channel);
}
