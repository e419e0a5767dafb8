#pragma once

#include "host/sound.h"

namespace exporting {

// How bytes, packets and frames of a sound format go together. A packet of linear PCM is one frame.
struct SoundSizes {
  u32 packetFrames = 0;
  u32 packetBytes = 0;  // of all channels; 0 when packets vary

  u64 FramesInBytes(u64 bytes) const {
    return packetBytes ? bytes / packetBytes * packetFrames : 0;
  }
  u64 FramesInPackets(u64 packets) const { return packets * packetFrames; }
};

// As the host knows the format; kSoundFormatUnknown when it does not.
inline Status GetSoundSizes(FourCC format, i16 channels, i16 sampleSize, SoundSizes& sizes) {
  PacketFormatInfo info{};
  info.recordSize = sizeof info;
  if (const Status status = HostSoundCompressionInfo(-1, format, channels, sampleSize, &info))
    return status;
  sizes = {info.samplesPerPacket, info.bytesPerFrame};
  return kSuccess;
}

}  // namespace exporting
