#pragma once

#include <span>
#include <vector>

#include "host/types.h"
#include "support/status.h"

// What an exporter lets the settings components offer to a user. Both throw std::bad_alloc.
namespace exporting {

// Only these codecs; to an instance of StdC or StdSound1.
Status OfferOnly(std::span<const FourCC> formats, Instance settings);

// The tags of channel layouts for StdAudio, up to six channels or, by a preference of the host, up
// to eight. The first is the source's channels as they are, of which there are 0 without a source.
std::vector<u32> LayoutsToOffer(u32 discreteChannels);
constexpr u32 kFourWithCentreSurround = 0x00740004;  // among the longer list

}  // namespace exporting
