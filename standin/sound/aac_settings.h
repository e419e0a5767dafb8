#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/sound.h"
#include "standin/keelwork/values.h"

// This host does not code AAC, but keeps its one setting, the bit rate, so that clients have a
// codec with settings to talk to. They see it in two forms.

constexpr u32 kUsualAacBitRate = 128000;

// The cookie is an elementary stream descriptor (ISO/IEC 14496-1). It is also read out of an 'esds'
// atom in a chain of settings.
std::vector<u8> AacCookie(const StreamFormatRecord& format, u32 bitRate);
std::optional<u32> BitRateInAacCookie(std::span<const u8> cookie);

// The array has one converter, "CodecConverter", with the parameter "Bit Rate"; its choices are
// texts in kbit/s. None without memory.
keelwork::Reference AacSettingsArray(u32 bitRate);
std::optional<u32> BitRateInAacSettings(KWObject settings);
