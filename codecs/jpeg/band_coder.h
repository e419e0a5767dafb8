#pragma once

#include "codecs/jpeg/scan_coder.h"
#include "codecs/progress.h"

namespace jpeg {

struct SourceRows {
  SourceFormat format;
  const u8* pixels;
  std::ptrdiff_t rowBytes;
  int width, rows;
};

// Codes the rows of one band or field. Only the last band of a picture may end inside an MCU.
Status CompressJpegBand(const SourceRows& source, bool lastBand, const Progress& progress,
                        ScanCoder& coder, FrameOutput& output);

}  // namespace jpeg
