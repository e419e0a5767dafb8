#pragma once

#include "formats/number_atoms.h"
#include "formats/source_reader.h"
#include "settings/records.h"

// The frame rate of an exporter that has no compression settings to hold one.
namespace formats {

constexpr Fixed kRateNotSet = -1;

inline Status AddFrameRate(AtomContainer container, Fixed rate) {
  return AddNumberAtom(container, 'time', 'fps ', rate);
}

// Every negative rate means that none is set.
inline Status ReadFrameRate(AtomContainer container, Fixed& rate) {
  const Status status = ReadNumberAtom(container, 'time', 'fps ', rate);
  rate = std::max(rate, kRateNotSet);
  return status;
}

// The rate that a video source wishes; 0 for none.
inline Fixed FrameRateAskedOf(exporting::Questions& source) {
  settings::TprlRecord temporal{};
  return source('tprl', temporal) ? std::max(Fixed{temporal.frameRate}, 0) : 0;
}

}  // namespace formats
