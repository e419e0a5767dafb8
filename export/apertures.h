#pragma once

#include "host/tracks.h"

namespace exporting {

// Which part of its frames a movie or track shows, and in which shape: 'clas' (as stored), 'clea',
// 'prod' or 'enco'; 0 when it does not say.
inline FourCC ApertureModeOf(MovieObject object) {
  if (!object) return 0;
  Bool8 hasModes = 1;
  HostMovieObjectGetProperty(object, 'visu', 'hamd', sizeof hasModes, &hasModes, nullptr);
  if (!hasModes) return 'clas';
  FourCC mode = 0;
  HostMovieObjectGetProperty(object, 'visu', 'apmd', sizeof mode, &mode, nullptr);
  return mode;
}

// How frames that are shown in that mode are scaled when nobody chose: whole frame to whole frame,
// or clean aperture to clean aperture.
constexpr FourCC DefaultScalingFor(FourCC apertureMode) {
  switch (apertureMode) {
    case 'clas':
    case 'enco':
    case 'prod':
      return 'sp2p';
    case 'clea':
      return 'sc2c';
    default:
      return 0;
  }
}

}  // namespace exporting
