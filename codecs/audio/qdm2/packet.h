#pragma once

#include <array>
#include <span>

#include "codecs/audio/qdm2/payload.h"

// A packet is a header, a checksum, a sub-packet with the envelope, one with the tones of each
// level from the longest down, and zeros up to its fixed length.
namespace audio::qdm2 {

struct Payloads {
  Payload envelope;
  std::array<Payload, kLevels> tones;
};

// The bytes that all payloads together may take; negative when not even the headers fit.
int PayloadRoom(const Settings& settings);

// Fills all of packet, which has the length that the settings give.
void WritePacket(const Payloads& payloads, const Settings& settings, std::span<u8> packet);

}  // namespace audio::qdm2
