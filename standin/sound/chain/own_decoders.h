#pragma once

#include <span>

#include "standin/sound/chain/samples.h"
#include "standin/sound/packet_layout.h"

// The formats that the library only writes, since every host reads them itself. Each channel has
// packets of its own, which take turns, and each packet stands for itself.
struct OwnDecoder {
  FourCC format;
  PacketSize packet;  // of one channel
  // Writes the packet's samples to every stride-th place.
  void (*decodePacket)(const u8* packet, Sample* to, std::size_t stride);

  // Decodes as many packets of all channels as both sides hold.
  void Decode(std::span<const u8> packets, u32 channels, std::span<Sample> to) const;
};

const OwnDecoder* FindOwnDecoder(FourCC format);
