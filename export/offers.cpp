/*
 * Limits what the settings components let a user choose, by codec or by channel layout. Codecs are
 * handed to the component in a handle, while layouts are returned as a list for the caller to pass
 * on.
 */
#include "export/offers.h"

#include "host/handle_bytes.h"
#include "host/preferences.h"
#include "host/settings_calls.h"

namespace exporting {
namespace {

using enum ChannelLayoutRecord::Tag;

// The discrete tag has to stay first in both lists, because LayoutsToOffer puts the channel count
// into the front element.
constexpr u32 kUpToSixChannels[] = {kDiscrete,  kByDescriptions, kMono,      kStereo,   0x006C0004,
                                    0x00750005, 0x00780005,      0x00790006, 0x007C0006};
constexpr u32 kUpToEightChannels[] = {
    kDiscrete,  kByDescriptions, kMono,      kStereo,    0x006C0004, kFourWithCentreSurround,
    0x00750005, 0x00760005,      0x00770005, 0x00780005, 0x00790006, 0x007A0006,
    0x007B0006, 0x007C0006,      0x008B0006, 0x008D0006, 0x007D0007, 0x008E0007,
    0x008C0007, 0x008F0007,      0x007E0008, 0x007F0008, 0x00800008, 0x00810008,
    0x00900008};

}  // namespace

Status OfferOnly(std::span<const FourCC> formats, Instance settings) {
  // Copies the codes in memory order, four bytes each; the handle is released on return.
  const OwnedHandle list =
      NewHandle({reinterpret_cast<const u8*>(formats.data()), formats.size_bytes()});
  const Handle handle = list.Get();
  return static_cast<Status>(CallStdCompressionSetInfo(settings, 'ctyl', &handle));
}

std::vector<u32> LayoutsToOffer(u32 discreteChannels) {
  // Stays 0 when the preference isn't set, which selects the shorter list.
  u8 offersEight = 0;
  HostPreferenceReadNamed("OfferEightChannelLayouts", &offersEight, 1, 0, kUnchangedUnlessSet);
  const auto list = offersEight ? std::span<const u32>(kUpToEightChannels) : kUpToSixChannels;
  std::vector<u32> tags(list.begin(), list.end());
  // The count goes into the tag's low bits, so 6 channels turn them to 6, and 0 leaves the tag
  // bare.
  tags.front() |= discreteChannels;
  return tags;
}

}  // namespace exporting
