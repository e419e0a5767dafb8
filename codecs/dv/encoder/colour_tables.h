#pragma once

#include <array>

#include "support/types.h"

namespace dv {

// What each colour value of an RGB pixel adds to its Y'CbCr values (ITU-R BT.601) x 256, with the
// gamma of the source corrected.
struct ColourTables {
  struct Share {
    u16 luma;
    i16 cb, cr;
    i16 unused;  // makes a share 8 bytes, which are read and added at once
  };
  std::array<Share, 256> red, green, blue;
};

ColourTables BuildColourTables(Fixed gamma);

}  // namespace dv
