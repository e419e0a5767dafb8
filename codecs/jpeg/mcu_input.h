#pragma once

#include <cstddef>

#include "codecs/jpeg/forward_dct.h"

// From source pixels to the samples of one MCU, the unit in which a scan is coded.
namespace jpeg {

// Horizontal and vertical luminance samples to one chrominance sample, as the frame header has
// them.
enum class Sampling : u8 { k444 = 0x11, k422 = 0x21, k420 = 0x22 };

constexpr int McuWidth(Sampling sampling) { return 8 * (static_cast<int>(sampling) >> 4); }
constexpr int McuHeight(Sampling sampling) { return 8 * (static_cast<int>(sampling) & 15); }

enum class SourceFormat : u8 {
  kArgb,
  kGray,  // 8 bits, 0 is white
  kYuvs,  // Y0 Cb Y1 Cr
  kYuvu,  // the same with full range and signed chrominance
  k2vuy,  // Cb Y0 Cr Y1
  kV408,  // Cb Y Cr A
  kR408,  // A Y Cb Cr with black at 0
};

constexpr int BytesPerPixel(SourceFormat format) {
  switch (format) {
    case SourceFormat::kGray:
      return 1;
    case SourceFormat::kYuvs:
    case SourceFormat::kYuvu:
    case SourceFormat::k2vuy:
      return 2;
    default:
      return 4;
  }
}

struct McuSamples {
  BlockPair luminance[2];  // 4:2:0 fills both; 4:4:4 and gray only the left block of the first
  BlockPair chrominance;   // Cb, Cr; unused for gray
};

// Reads one whole MCU, its rows rowBytes apart.
using InputRoutine = void (*)(const u8* pixels, std::ptrdiff_t rowBytes, McuSamples& mcu);

// The fastest routine that this processor can run. With gray set, which takes a kArgb or kGray
// source and 4:4:4 geometry, it makes luminance only.
InputRoutine PickJpegInputRoutine(SourceFormat format, Sampling sampling, bool gray);

InputRoutine PickPlainInputRoutine(SourceFormat format, Sampling sampling, bool gray);
InputRoutine PickAvx2InputRoutine(SourceFormat format, Sampling sampling, bool gray);  // or null

}  // namespace jpeg
