/*
 * Transforms and quantises blocks in pairs, then Huffman-codes them one by one into a small buffer
 * that goes to the FrameOutput after each MCU. Bits that do not fill a byte stay in writer_, and
 * the DC predictors carry over as well, so the MCUs must come in scan order. WriteRestartMarker
 * follows an MCU, and End comes once after the last.
 */
#include "codecs/jpeg/scan_coder.h"

#include "codecs/jpeg/markers.h"

namespace jpeg {

ScanCoder::ScanCoder(const ScanFormat& format)
    : format_(format), writer_(format.HasMarkers()), untilRestart_(format.restartInterval) {
  for (int i = 0; i < 2; ++i) quantisers_[i] = ScaleQuantTablesForFdct(format.quantisers[i]);
}

Status ScanCoder::EncodeJpegMcu(const McuSamples& samples, FrameOutput& output) {
  QuantisedBlock pairs[3][2];
  // 4:2:0 has 16 * 16 / 64 = 4 blocks in 2 pairs; 4:4:4 has one block, and the second half of its
  // pair is never coded.
  const int luminanceBlocks = McuWidth(format_.sampling) * McuHeight(format_.sampling) / 64;
  const int luminancePairs = (luminanceBlocks + 1) / 2;
  for (int i = 0; i < luminancePairs; ++i)
    transform_(samples.luminance[i], quantisers_[0], pairs[i]);
  if (!format_.gray) transform_(samples.chrominance, quantisers_[1], pairs[luminancePairs]);

  JpegBitWriter writer = writer_;
  writer.WriteTo(bytes_.data());
  bool codesFound = true;
  const auto encode = [&](const QuantisedBlock& block, int kind, int& predictor) {
    codesFound &= EncodeJpegBlock(block, *format_.huffman[kind],
                                  *format_.huffman[kind + kLuminanceAc], predictor, writer);
  };
  for (int i = 0; i < luminanceBlocks; ++i)
    encode(pairs[i / 2][i % 2], kLuminanceDc, predictors_[0]);
  if (!format_.gray)
    for (int i = 0; i < 2; ++i)
      encode(pairs[luminancePairs][i], kChrominanceDc, predictors_[1 + i]);
  writer_ = writer;

  output.Bytes({bytes_.data(), writer.Next()});
  return codesFound ? output.Result() : kBadParameter;
}

Status ScanCoder::WriteRestartMarker(FrameOutput& output) {
  if (format_.restartInterval == 0 || --untilRestart_ > 0) return kSuccess;
  EndRun(kFirstRestart + restartNumber_, output);
  // The eight markers take turns: 0 to 7, then 0 again.
  restartNumber_ = (restartNumber_ + 1) % 8;
  untilRestart_ = format_.restartInterval;
  // A decoder starts its DC prediction from zero behind a restart marker, so the coder has to as
  // well.
  predictors_ = {};
  const Status flushed = output.Flush();
  return flushed != kSuccess ? flushed : output.Result();
}

Status ScanCoder::End(FrameOutput& output) {
  EndRun(kImageEnd, output);
  output.Flush();
  return output.Result();
}

void ScanCoder::EndRun(u8 marker, FrameOutput& output) {
  writer_.WriteTo(bytes_.data());
  writer_.AlignToByte();
  output.Bytes({bytes_.data(), writer_.Next()});
  if (format_.HasMarkers()) output.Big(static_cast<u16>(0xFF00 | marker));
}

}  // namespace jpeg
