#pragma once

#include <optional>

#include "host/owned_handle.h"
#include "settings/stdaudio/model/settings.h"

// A side as a sound description, and back.
namespace stdaudio {

struct DescribedSound {
  Side side;
  std::optional<u32> converterQuality;
};
AudioStatus ReadDescription(SoundDescHandle description, DescribedSound& sound);

// In the lowest version that holds it.
AudioStatus Describe(Side side, OwnedHandle& description);
// In the version of that kind, and with the format just as it stands.
AudioStatus DescribeAs(FourCC kind, const Side& side, OwnedHandle& description);

}  // namespace stdaudio
