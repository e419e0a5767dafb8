#pragma once

#include <optional>

#include "settings/stdaudio/model/settings.h"

namespace stdaudio {

constexpr FourCC kOwnTypes[] = {'osbd', 'aisr', 'cdst', 'kuki', 'clay', 'reco', 'qlty', 'srcq'};
constexpr FourCC kOlderTypes[] = {'ssct', 'ssss', 'sscc', 'ssrt', 'ssir', 'cdec'};

// What either stored form holds, also one that StdSound1 wrote.
struct StoredValues {
  Side output;  // a rate of 0 follows the input
  std::optional<f64> inputRate;
  std::optional<Bytes> codecSettings;  // a property list
  std::optional<u32> quality, converterQuality;
  bool isOlderForm = false;  // its format still has to be filled out
};

// How many bytes a record of that type needs; 0 for any.
u32 StoredSizeOf(FourCC type);

// Reads the flat form. -50 for a broken chain or a value that cannot be, -2101 where the format is
// not named whole, -206 for an older form whose format is none of those given.
Status ReadStoredValues(ByteView flat, std::span<const FourCC> formats, StoredValues& values);

}  // namespace stdaudio
