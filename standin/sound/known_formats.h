#pragma once

#include <span>
#include <string>

#include "host/audio_converters.h"
#include "standin/sound/packet_layout.h"

// The compressed formats that this host offers to clients. Any other that a component codes is
// converted too, but not offered.
struct KnownFormat {
  FourCC id;
  const char* name;
  PacketSize packet;       // of one channel; 0 bytes = they vary, and this host has no codec
  AudioRateRange rates{};  // {0, 0} = any

  bool PacketsFollowSettings() const { return packet.frames == 0; }  // only its encoder knows them
  bool PacketsVary() const { return packet.bytes == 0 && !PacketsFollowSettings(); }
};

inline constexpr KnownFormat kKnownFormats[] = {
    {'ulaw', "mu-Law 2:1", {1, 1}},
    {'alaw', "A-Law 2:1", {1, 1}},
    {'ima4', "IMA 4:1", {64, 34}},
    {'KOV3', "KOVA 3:1", {6, 2}},
    {'KOV6', "KOVA 6:1", {6, 1}},
    {'alac', "Lossless", {4096, 0}},
    {'aac ', "AAC", {1024, 0}, {8000, 48000}},
    {'QDM2', "VOredir Music 2", {0, 0}, {8000, 48000}},
};
constexpr u32 kMostCodedChannels = 2;  // by their encoders

const KnownFormat* FindKnownFormat(FourCC id);
std::string NameOfFormat(FourCC id);

// Gives a compressed format its packet fields, and clears what only linear PCM has.
void SetPackets(StreamFormatRecord& format, PacketSize packet);
// The same for a known format by its id and channels; false where those do not tell.
bool CompleteKnownFormat(StreamFormatRecord& format);
// The same for any format; its codec is asked where it has to be, with these settings. One that
// nobody knows stays as it is.
Status CompleteFormat(StreamFormatRecord& format, std::span<const u8> settings);

// 0 where packets vary.
u32 BitRateOf(const StreamFormatRecord& format);
