/*
 * Tells how many sound samples go with each frame by repeating a cycle of counts. The constructor
 * picks the cycle from the sound and the system; AlignWith can replace it or move the position in
 * it, so it belongs before the first Next.
 */
#include "formats/dv/cadence.h"

#include <algorithm>

namespace dv {
namespace {

std::vector<u32> CycleOf625(SoundKind sound) {
  const u32 mean = HertzOf(sound.rate) / 25;
  if (sound.locked || sound.rate == AudioRate::k44100) return {mean};
  // At 48 kHz the mean is 1920, so frames alternate between 1916 and 1924.
  return {mean - 4, mean + 4};
}

std::vector<u32> CycleOf525(SoundKind sound) {
  // These 5 frames hold 8008 samples; both cycles for 32 kHz below hold 16016 in 15 frames.
  if (sound.rate == AudioRate::k48000) return {1600, 1602, 1602, 1602, 1602};
  if (sound.rate == AudioRate::k44100)
    return {1471, 1472, 1471, 1472, 1471, 1472, 1471, 1472,
            1471, 1472, 1471, 1472, 1471, 1472, 1471};
  if (sound.locked)
    return {1066, 1068, 1068, 1068, 1068, 1068, 1068, 1066,
            1068, 1068, 1068, 1068, 1068, 1068, 1068};
  return {1067, 1068, 1068, 1070, 1068, 1068, 1067, 1068, 1067, 1068, 1068, 1066, 1067, 1068, 1068};
}

}  // namespace

Cadence::Cadence(SoundKind sound, System system)
    : cycle_(system == System::k525x60 ? CycleOf525(sound) : CycleOf625(sound)),
      needsLeapSamples_(system == System::k525x60 && sound.rate == AudioRate::k44100) {}

u32 Cadence::Next() {
  // A frame lasts 1471.47 samples at 44.1 kHz, a 300th of a sample more than the cycle's mean.
  constexpr u32 kFramesOfLeap = 301;
  const u32 samples = cycle_[position_];
  position_ = (position_ + 1) % cycle_.size();
  if (!needsLeapSamples_ || ++framesSinceLeap_ < kFramesOfLeap) return samples;
  framesSinceLeap_ = 0;
  return samples + 1;
}

void Cadence::AlignWith(std::span<const u32> firstFrames) {
  if (firstFrames.empty()) return;
  if (firstFrames.size() < cycle_.size()) cycle_.assign(firstFrames.begin(), firstFrames.end());
  const auto whole = std::ranges::search(firstFrames, cycle_);
  const std::size_t framesBefore = whole.empty() ? 0 : whole.begin() - firstFrames.begin();
  // With 2 frames before the match and a cycle of 5, the first frame stands at position 3, so the
  // cycle starts anew after two. Without a match the position is 0.
  position_ = (cycle_.size() - framesBefore % cycle_.size()) % cycle_.size();
}

}  // namespace dv
