#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "host/sound.h"
#include "standin/keelwork/values.h"

// This host does not code AAC, but keeps settings for it, so that clients have a
// codec with settings to talk to. They see it in two forms.

struct AacSettings {
  u32 bitRate = 128000;
  // The chosen index of each other parameter: one that can hide the bit rate, an advanced one and a
  // hidden one. The cookie does not hold them.
  std::array<u32, 3> options{};
};

// The cookie is an elementary stream descriptor (ISO/IEC 14496-1). It is also read out of an 'esds'
// atom in a chain of settings.
std::vector<u8> AacCookie(const StreamFormatRecord& format, u32 bitRate);
std::optional<u32> BitRateInAacCookie(std::span<const u8> cookie);

// The array has one converter, "CodecConverter", whose first parameter is "Bit Rate"; its choices
// are texts in kbit/s. None without memory.
keelwork::Reference AacSettingsArray(const AacSettings& settings);
// Nothing unless it chooses a bit rate; other parameters that it lacks have their first choice.
std::optional<AacSettings> ReadAacSettings(KWObject array);
