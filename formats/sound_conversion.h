#pragma once

#include <span>
#include <vector>

#include "export/sound/sound_converter.h"

namespace formats {

// Sound of one description on its way through the host's older converter. What comes out is added
// to a vector, which may throw std::bad_alloc.
class SoundConversion {
 public:
  // The output names format, channels, sample size and rate; its codec's settings may be null.
  Status Open(SoundDescHandle input, SoundBufferRecord output, Handle codecSettings);
  // Bytes behind the last whole packet wait for the next call.
  Status Convert(std::span<const u8> input, std::vector<u8>& output);
  // Gives what the converter still holds, with the last packet filled up, and closes it, if it is
  // open.
  Status Finish(std::vector<u8>& output);

 private:
  exporting::OwnedSoundConverter converter_;
  u32 packetBytes_ = 0, stepPackets_ = 0;  // of the input
  std::vector<u8> begun_;                  // of a packet
  std::vector<u8> step_;                   // room for what one step makes
};

}  // namespace formats
