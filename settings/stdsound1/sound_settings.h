#pragma once

#include <optional>
#include <span>
#include <vector>

#include "support/status.h"

namespace stdsound1 {

// What is stored. A 0 was never set, and reads as the default. Rates are unsigned 16.16.
struct SoundSettings {
  FourCC format = 0;
  u32 rate = 0;
  u32 inputRate = 0;  // that a compressor is fed with whose output has another
  u16 sampleSize = 0, channels = 0;
  std::optional<std::vector<u8>> codecSettings;  // a chain of atoms

  FourCC Format() const { return format ? format : 'twos'; }
  u32 Rate() const { return rate ? rate : 44100u << 16; }
  u32 InputRate() const { return inputRate != rate ? inputRate : 0; }
  u16 SampleSize() const { return sampleSize ? sampleSize : 16; }
  u16 Channels() const { return channels ? channels : 2; }

  bool operator==(const SoundSettings&) const = default;
};

using HasCompressor = bool (*)(FourCC format);

// The five plain values, by their information types: 'ssct', 'ssrt', 'ssir', 'ssss' and 'sscc'.
struct Value {
  FourCC type;
  u32 size, number;
};
u32 SizeOfValue(FourCC type);  // 0 for all other types
u32 GetValue(const SoundSettings& settings, FourCC type);
// -2003 for a format that nothing compresses, which also costs the codec's settings.
Status SetValue(SoundSettings& settings, FourCC type, u32 number, HasCompressor hasCompressor);
// Those that are worth storing, in the order given.
std::vector<Value> StoredValues(const SoundSettings& settings, std::initializer_list<FourCC> types);

std::vector<u8> Flatten(const SoundSettings& settings);
// Nothing for a chain that is not whole. Values that are refused keep their defaults.
std::optional<SoundSettings> Unflatten(std::span<const u8> flat, HasCompressor hasCompressor);

}  // namespace stdsound1
