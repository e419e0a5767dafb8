#pragma once

#include <vector>

#include "codecs/dv/libdv_testing.h"
#include "formats/dv/cadence.h"
#include "formats/dv/frame_finishing.h"

namespace dv {

inline constexpr StreamKind k525{kConsumer, System::k525x60, {}};
inline constexpr StreamKind k625{kConsumer, System::k625x50, {}};

// Stereo in which no sample is like its neighbours, over the whole range but for the lowest value.
inline std::vector<i16> Noise(std::size_t pairs) {
  std::minstd_rand random(1);
  std::vector<i16> sound(2 * pairs);
  for (i16& sample : sound) sample = static_cast<i16>(static_cast<int>(random() % 65535) - 32767);
  return sound;
}

// Frames without pictures, with as many pairs of noise as the list says; 0 is a frame without
// sound.
inline std::vector<u8> StreamOf(const StreamKind& kind, SoundKind sound,
                                const std::vector<u32>& pairs) {
  std::vector<u8> stream;
  for (const u32 count : pairs) {
    std::vector<u8> frame = FrameWithoutSound(kind.system);
    if (kind.HasTwoChannels()) {
      frame[VauxSourcePack(0) + 3] |= 4;
      frame.resize(kind.FrameSize());
    }
    FinishFrame(frame, kind, {sound, Noise(count)});
    stream.insert(stream.end(), frame.begin(), frame.end());
  }
  return stream;
}

}  // namespace dv
