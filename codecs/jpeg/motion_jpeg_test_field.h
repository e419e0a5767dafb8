#pragma once

#include <algorithm>

#include "codecs/jpeg/libjpeg_test_support.h"
#include "codecs/jpeg/motion_jpeg_header.h"

namespace jpeg {

// A format A field as libjpeg codes it: one segment for each table, the header in an APP1 segment.
inline std::vector<u8> MjpegAField(const libjpeg::Pixels& pixels, libjpeg::EncodeOptions options,
                                   bool anotherFollows) {
  options.app1.resize(MotionJpegHeader::kSize);
  StoreBig(&options.app1[4], u32{'mjpg'});
  std::vector<u8> field = libjpeg::Encode(pixels, options);
  MotionJpegHeader header;
  header.fieldSize = static_cast<u32>(field.size());
  field.resize((field.size() + 15) / 16 * 16, 0xFF);
  header.paddedFieldSize = static_cast<u32>(field.size());
  header.nextFieldOffset = anotherFollows ? header.paddedFieldSize : 0;
  const auto tag = std::search(field.begin(), field.end(), &options.app1[4], &options.app1[8]);
  ByteWriter writer({&tag[-4], MotionJpegHeader::kSize});
  WriteMotionJpegHeader(header, writer);
  return field;
}

}  // namespace jpeg
