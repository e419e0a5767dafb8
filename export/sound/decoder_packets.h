#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/sound.h"

// Where only its decoder can tell how a format is packed.
namespace exporting {

// What the decoder of a format says of packets with these settings, if it is there and takes them.
Status AskDecoderForPackets(FourCC format, std::span<const u8> settings, bool mayVary,
                            std::optional<PacketFormatInfo>& packets);

// The cookie of MPEG-4 audio as the chain of atoms that its decoder takes for settings.
std::vector<u8> Mpeg4AudioSettings(std::span<const u8> cookie);

}  // namespace exporting
