#pragma once

#include <span>
#include <string>
#include <vector>

#include "support/types.h"

// For tests: what an independent decoder makes of a JPEG stream.
struct DecodedJpeg {
  std::string complaint;  // the first error or warning; a sound stream has none
  int width = 0, height = 0;
  std::vector<u8> rgb;
};

DecodedJpeg DecodeJpeg(std::span<const u8> stream);
