#include "codecs/jpeg/scan_coder.h"

namespace jpeg {

ScanCoder::ScanCoder(const ScanFormat& format)
    : format_(format), writer_(format.HasMarkers()), untilRestart_(format.restartInterval) {
  for (int i = 0; i < 2; ++i) quantisers_[i] = ScaleQuantTablesForFdct(format.quantisers[i]);
  for (int i = 0; i < 4; ++i) BuildHuffmanCodes(format.huffman[i], codes_[i]);
}

Status ScanCoder::EncodeJpegMcu(const McuSamples& samples, ChunkedOutput& output) {
  writer_.WriteTo(bytes_.data());
  bool codesFound = true;
  QuantisedBlock blocks[2];

  const int luminanceBlocks = McuWidth(format_.sampling) * McuHeight(format_.sampling) / 64;
  for (int i = 0; i < luminanceBlocks; ++i) {
    if (i % 2 == 0) transform_(samples.luminance[i / 2], quantisers_[0], blocks);
    codesFound &= EncodeJpegBlock(blocks[i % 2], codes_[kLuminanceDc], codes_[kLuminanceAc],
                                  predictors_[0], writer_);
  }
  if (!format_.gray) {
    transform_(samples.chrominance, quantisers_[1], blocks);
    for (int i = 0; i < 2; ++i)
      codesFound &= EncodeJpegBlock(blocks[i], codes_[kChrominanceDc], codes_[kChrominanceAc],
                                    predictors_[1 + i], writer_);
  }
  output.Bytes({bytes_.data(), writer_.Next()});
  if (!codesFound) return kBadParameter;
  return output.Result();
}

Status ScanCoder::WriteRestartMarker(ChunkedOutput& output) {
  if (format_.restartInterval == 0 || --untilRestart_ > 0) return kSuccess;
  EndRun(0xD0 + restartNumber_, output);
  restartNumber_ = (restartNumber_ + 1) % 8;
  untilRestart_ = format_.restartInterval;
  predictors_ = {};
  const Status flushed = output.Flush();
  return flushed != kSuccess ? flushed : output.Result();
}

Status ScanCoder::End(ChunkedOutput& output) {
  EndRun(0xD9, output);
  output.Flush();
  return output.Result();
}

void ScanCoder::EndRun(u8 marker, ChunkedOutput& output) {
  writer_.WriteTo(bytes_.data());
  writer_.AlignToByte();
  output.Bytes({bytes_.data(), writer_.Next()});
  if (format_.HasMarkers()) output.Big(static_cast<u16>(0xFF00 | marker));
}

}  // namespace jpeg
