/*
 * Estimates the compressed size from the number of 8 x 8 blocks and the quality, then adds room
 * for headers and attachments.
 */
#include "codecs/jpeg/size_estimate.h"

#include "support/numbers.h"

namespace jpeg {

i64 EstimateMaxJpegSize(i64 width, i64 height, u32 quality) {
  const i64 blocks = ((width >> 3) + 1) * ((height >> 3) + 1);
  if (quality == 1024) return blocks * 3072 >> 2;
  const i64 chrominanceBlocks = 2 * ((width >> 4) + 1) * ((height >> 4) + 1);
  // The divisor falls from 8 at quality 0 to 4 just below 1024.
  return ((blocks + chrominanceBlocks) << 10) / ((2048 - quality) >> 8);
}

i32 MaxCompressedSize(StreamFormat stream, int width, int height, bool gray, u32 quality,
                      const Attachments& attachments) {
  const bool fields = stream != StreamFormat::kJpeg;
  // Both fields are given the larger half of an odd height: 481 rows count as 2 * 241.
  if (fields) height = (height + 1) / 2;
  i64 size = (EstimateMaxJpegSize(width, height, quality) >> (gray ? 2 : 1)) + 1476;
  const auto profile = static_cast<i64>(attachments.iccProfile.size());
  const auto exif = static_cast<i64>(attachments.exif.size());
  // 18 is what a segment costs besides its piece: marker, length, name and counters.
  if (profile > 0) size += profile + profile / i64{kIccPieceSize} * 18 + 18;
  if (exif > 0) size += exif + 10;
  return Saturate<i32>(fields ? 2 * size : size);
}

}  // namespace jpeg
