#pragma once

#include <array>

#include "codecs/frame_output.h"
#include "codecs/jpeg/block_coder.h"
#include "codecs/jpeg/scan_format.h"

namespace jpeg {

// Turns the samples of one MCU after the other into the entropy-coded data of a scan.
class ScanCoder {
 public:
  explicit ScanCoder(const ScanFormat& format);

  const ScanFormat& Format() const { return format_; }

  Status EncodeJpegMcu(const McuSamples& samples, FrameOutput& output);

  // Belongs behind every MCU but the last one of the picture. When a restart interval is full it
  // writes the marker and hands the output on; the answer is then the flush procedure's own.
  Status WriteRestartMarker(FrameOutput& output);

  Status End(FrameOutput& output);

 private:
  // Six blocks and the bits left over from the MCU before, every byte of them escaped.
  static constexpr int kMaxMcuBytes = 2 * (6 * kMaxBlockBits / 8 + 8);

  void EndRun(u8 marker, FrameOutput& output);

  ScanFormat format_;
  TransformRoutine transform_ = PickTransformRoutine();
  std::array<QuantMultipliers, 2> quantisers_;  // luminance, chrominance
  std::array<int, 3> predictors_{};
  JpegBitWriter writer_;
  u16 untilRestart_;
  u8 restartNumber_ = 0;
  std::array<u8, kMaxMcuBytes> bytes_;
};

}  // namespace jpeg
