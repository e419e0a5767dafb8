#pragma once

#include <array>
#include <vector>

#include "codecs/audio/qdm2/settings.h"

namespace audio::qdm2 {

// Tones come in five lengths. Those of a level overlap by half: they begin every 2^level steps and
// last twice as long, from one short block to two frames.
constexpr int kLevels = 5;

// Where in time a tone lies.
struct Place {
  int level;
  int start;  // in steps from the start of the frame

  int Steps() const { return 2 << level; }
};

// A tone in one channel.
struct Voice {
  enum Kind : u8 {
    kAbsent,
    kStrong,
    kMarginal,  // hardly above its surroundings: noise may stand in for it
  };

  Kind kind = kAbsent;
  u8 amplitude = 0, phase = 0;
};

struct Tone {
  u16 frequency;  // it lies between this bin and the next of a transform as long as itself
  std::array<Voice, kMostChannels> voices;
};

constexpr int kMostTonesInPlace = 256;

// The tones of one place, by frequency.
struct PlacedTones {
  Place place;
  std::vector<Tone> tones;
};

// The tones that begin in one frame: all its places, by level and then by time.
class FrameTones {
 public:
  static constexpr int kPlaces = 2 * kFrameSteps - 1;

  FrameTones() {
    for (int level = 0; level < kLevels; ++level)
      for (int start = 0; start < kFrameSteps; start += 1 << level) {
        places_[IndexOf({level, start})].place = {level, start};
        At({level, start}).reserve(kMostTonesInPlace);
      }
  }

  std::vector<Tone>& At(Place place) { return places_[IndexOf(place)].tones; }
  const std::array<PlacedTones, kPlaces>& Places() const { return places_; }

  void Clear() {
    for (PlacedTones& placed : places_) placed.tones.clear();
  }

 private:
  static int IndexOf(Place place) {
    return 2 * kFrameSteps - ((2 * kFrameSteps) >> place.level) + (place.start >> place.level);
  }

  std::array<PlacedTones, kPlaces> places_;
};

}  // namespace audio::qdm2
