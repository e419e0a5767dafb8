#pragma once

#include <span>

#include "support/types.h"

// Logarithmic sound after ITU-T G.711: one byte for each 16-bit sample in native order. Both encode
// as many samples as source and destination hold; the bits that don't fit a code are cut off.
namespace audio {

void EncodeALaw(std::span<const u8> pcm, std::span<u8> codes);
void EncodeMuLaw(std::span<const u8> pcm, std::span<u8> codes);

}  // namespace audio
