#pragma once

#include "codecs/jpeg/huffman_codes.h"
#include "codecs/jpeg/mcu_input.h"
#include "codecs/jpeg/quantisation.h"

namespace jpeg {

enum class StreamFormat : u8 {
  kJpeg,
  kMotionJpegA,  // each field a JPEG stream with an index of itself
  kMotionJpegB,  // the same without markers and escapes
};

// What the headers of a scan announce and its coder keeps to.
struct ScanFormat {
  StreamFormat stream;
  bool gray;
  Sampling sampling;    // k444 for gray
  u16 restartInterval;  // in MCUs; 0 = no restart markers
  QuantTables quantisers;
  HuffmanTables huffman;

  bool HasMarkers() const { return stream != StreamFormat::kMotionJpegB; }
};

}  // namespace jpeg
