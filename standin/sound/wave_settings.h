#pragma once

#include <bit>
#include <optional>
#include <span>
#include <vector>

#include "host/types.h"

// The settings of a sound format are a chain of atoms that ends with one of type 0.

// Clients of the older converter give a chain by its address alone. It ends with its handle, if it
// has one, and else where it says so.
std::span<const u8> WaveSettingsAt(const void* chain);

// The byte order that the settings of wide linear PCM name, if they do.
std::optional<std::endian> ByteOrderIn(std::span<const u8> settings);
std::vector<u8> ByteOrderSettings(FourCC code, std::endian order);
