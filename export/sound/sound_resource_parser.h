#pragma once

#include <bit>

#include "host/sound.h"

namespace exporting {

// What a media needs to hold the sound of a resource. A frame is one sample of every channel, or
// for compressed sound one packet.
struct ResourceSound {
  SoundFormatDesc description;  // version 0
  u32 dataOffset;
  u32 frames;                          // those of the header, as far as the handle holds them
  u32 bytesPerFrame, samplesPerFrame;  // above 0
};

// Reads the sound resource in a handle. `order` is that of samples wider than a byte, where the
// header leaves it open. kBadParameter for what is damaged or no sound resource,
// kSoundFormatUnknown for a compression that the host cannot look up.
Status ParseSoundResourceHeader(Handle resource, std::endian order, ResourceSound& sound);

}  // namespace exporting
