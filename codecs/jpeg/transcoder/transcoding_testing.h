#pragma once

#include <vector>

#include "codecs/jpeg/transcoder/motion_jpeg_transcoder.h"

namespace jpeg {

// For tests: whole frames in and out; empty when the frame is refused.

inline std::vector<u8> ToB(const std::vector<u8>& frame) {
  std::vector<u8> output(2 * frame.size());
  output.resize(TranscodeMjpegAToB(frame, output).value_or(0));
  return output;
}

inline std::vector<u8> ToA(const std::vector<u8>& frame, FieldSizes sizes = FieldSizes::kRight) {
  std::vector<u8> output(2 * frame.size());
  output.resize(TranscodeMjpegBToA(frame, sizes, output).value_or(0));
  return output;
}

}  // namespace jpeg
