#pragma once

#include <vector>

#include "codecs/jpeg/decoder_testing.h"
#include "codecs/jpeg/motion_jpeg_header.h"

// Makes format A fields with libjpeg, for tests: its streams hold one segment for each table, and
// tables or restart intervals as one likes.
namespace jpeg {

struct TestField {
  int width, height, channels;
  int quality = 75;
  int sampling = 0x22;  // of the first component: across, down
  int restartInterval = 0;
  bool ownHuffmanTables = false;
  bool anotherFollows = false;

  std::vector<u8> Make(u8 (*sample)(int x, int y, int channel)) const;
};

}  // namespace jpeg
