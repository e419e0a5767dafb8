#pragma once

#include "formats/data_sources.h"
#include "settings/atom_group.h"
#include "settings/records.h"

// The frame rate of an exporter that has no compression settings to hold one.
namespace formats {

constexpr Fixed kRateNotSet = -1;

inline Status AddFrameRate(AtomContainer container, Fixed rate) {
  settings::AtomGroupWriter group(container, 'time');
  group.AddBig('fps ', rate);
  return group.Result();
}

// Every negative rate means that none is set.
inline Status ReadFrameRate(AtomContainer container, Fixed& rate) {
  const Status status = ReadNumberIfThere(container, {'time', 'fps '}, rate);
  rate = std::max(rate, kRateNotSet);
  return status;
}

// The rate at which a video source is written: the exporter's or, where none is set, what a client's
// source wishes; 0 for none.
inline Fixed FrameRateFor(Fixed ofExporter, bool isOfMovie, exporting::Questions& source) {
  if (ofExporter != kRateNotSet) return ofExporter;
  if (isOfMovie) return 0;
  settings::TprlRecord temporal{};
  return source('tprl', temporal) ? std::max(Fixed{temporal.frameRate}, 0) : 0;
}

}  // namespace formats
