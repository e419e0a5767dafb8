#include "standin/sound/packet_layout.h"

#include "host/sound_component_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/sound/pcm_samples.h"

namespace {}

bool IsHostPcm(FourCC format) {
  return format == 'raw ' || format == 'NONE' || format == 0 || format == 'twos' ||
         format == 'sowt';
}

PacketFormatInfo PcmLayout(const SoundBufferRecord& sound) {
  const auto bytes = static_cast<u16>(FormOf(sound).bytes);
  const auto frameBytes = static_cast<u16>(bytes * sound.channels);
  return {sizeof(PacketFormatInfo), sound.format, 0, 1, bytes, frameBytes, bytes, 0};
}

PacketFormatInfo CodecLayout(Instance codec, u16 channels) {
  PacketFormatInfo info{};
  info.recordSize = sizeof info;
  CallSoundComponentGetInfo(codec, 0, 'cmfa', &info);
  info.bytesPerFrame = static_cast<u16>(info.bytesPerPacket * channels);
  return info;
}

Status FormatLayout(FourCC format, i16 channels, i16 sampleSize, PacketFormatInfo* info) {
  const auto channelCount = static_cast<u16>(channels);
  if (IsHostPcm(format)) {
    *info = PcmLayout({0, format, channelCount, static_cast<u16>(sampleSize), 0, 0, nullptr, 0});
    return kSuccess;
  }
  Instance codec;
  registry.Open(FirstComponent('sdec', format), &codec);
  if (codec == 0) registry.Open(FirstComponent('scom', format), &codec);
  if (codec == 0) return kSoundFormatUnknown;
  *info = CodecLayout(codec, channelCount);
  registry.Close(codec);
  return kSuccess;
}
