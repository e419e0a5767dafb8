/*
 * Answers how a format's bytes divide into packets and frames. Linear PCM is worked out from
 * sample size and channels alone, while another format's codec is opened, told the channel count,
 * asked and closed again.
 */
#include "standin/sound/packet_layout.h"

#include "host/sound_component_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/sound/stream_format.h"

PacketFormatInfo CodecLayout(Instance codec, u32 channels) {
  PacketFormatInfo info{};
  info.recordSize = sizeof info;
  CallSoundComponentGetInfo(codec, 0, 'cmfa', &info);
  // A DV packet holds all channels, so its size is taken once; elsewhere each channel has a packet
  // of its own.
  const u32 packets = IsDvSound(info.format) ? 1 : channels;
  info.bytesPerFrame = static_cast<u16>(info.bytesPerPacket * packets);
  return info;
}

Status FormatLayout(FourCC format, i16 channels, i16 sampleSize, PacketFormatInfo* info) {
  const u32 channelCount = static_cast<u16>(channels);
  if (IsPlainPcmCode(format)) {
    // 16 bits in two channels give 2 bytes a sample and 4 a frame.
    const u16 bytes = static_cast<u16>(sampleSize) / 8;
    *info = {sizeof *info, format, 0, 1, bytes, static_cast<u16>(bytes * channelCount), bytes, 0};
    return kSuccess;
  }
  Component component = FirstComponent('sdec', format);
  if (component == 0) component = FirstComponent('scom', format);
  if (component == 0) return kSoundFormatUnknown;
  Instance codec;
  if (const Status status = registry.Open(component, &codec)) return status;
  // Some codecs share a packet of fixed size among the channels.
  CallSoundComponentSetInfo(codec, 0, 'cpct', &channelCount);
  *info = CodecLayout(codec, channelCount);
  registry.Close(codec);
  return kSuccess;
}
