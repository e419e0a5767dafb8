#pragma once

#include "codecs/jpeg/scan_coder.h"

namespace jpeg {

// Hears of the work: message 0 opens, 1 reports the fraction done, 2 closes. Any answer but 0 stops
// the work.
struct ProgressRecord {
  Status (*procedure)(i16 message, Fixed done, void* reference) = nullptr;
  void* reference = nullptr;
};

struct SourceRows {
  SourceFormat format;
  const u8* pixels;
  std::ptrdiff_t rowBytes;
  int width, rows;
};

// Codes the rows of one band or field. Only the last band of a picture may end inside an MCU.
Status CompressJpegBand(const SourceRows& source, bool lastBand, const ProgressRecord& progress,
                        ScanCoder& coder, ChunkedOutput& output);

}  // namespace jpeg
