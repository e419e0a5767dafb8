#pragma once

#include <bit>

#include "host/types.h"

namespace audio {

// The options dialog of the encoder of a wide format. Only OK changes the order.
void AskForByteOrder(Instance self, FourCC format, std::endian& order);

}  // namespace audio
