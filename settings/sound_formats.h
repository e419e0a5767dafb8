#pragma once

#include <span>
#include <string>

#include "support/types.h"

// What both components for sound settings know of formats without asking a codec.
namespace settings {

constexpr bool IsUncompressedSound(FourCC format) {
  return format == 'raw ' || format == 'twos' || format == 'sowt' || format == 'NONE';
}

// Linear PCM of more than 16 bits, whose names fix the depth.
constexpr bool IsWidePcm(FourCC format) {
  return format == 'in24' || format == 'in32' || format == 'fl32' || format == 'fl64';
}

bool TakesCodecSettings(FourCC format);

// Whether stored codec settings, a chain of atoms, may be kept for this format: they are another
// format's when their 'frma' atom says so.
bool CodecSettingsFit(std::span<const u8> atoms, FourCC format);

// For a rate in unsigned 16.16 Hz: "44.1".
std::string KilohertzText(u32 rate);

// The rate that somebody typed as a number of kilohertz; 0 for a text that is not a number alone.
f64 TypedHertz(std::string number);

}  // namespace settings
