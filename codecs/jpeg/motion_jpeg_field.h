#pragma once

#include "codecs/jpeg/field_segments.h"

namespace jpeg {

// One field of a Motion-JPEG frame, the same in both formats. Format A wraps it into a complete
// JPEG image; format B has no markers, and so neither restart intervals nor stuffed bytes. All
// spans lie in the frame that the field was read from.
struct MotionJpegField {
  TableSet quantTables, huffmanTables;
  std::span<const u8> frameHeader, scanHeader;  // from the length field on
  u16 restartInterval = 0;                      // in MCUs, 0 = none
  std::span<const u8> data;                     // entropy-coded, as its format stores it
  std::size_t nextFieldOffset = 0;              // 0 in the last field of a frame
};

// A frame holds two fields at most.
enum class FieldPlace { kFirst, kSecond };

// Early writers of format B stored field sizes that do not hold. The data then reach up to the next
// field, or to the end of the frame.
enum class FieldSizes { kRight, kWrong };

// These read the field that begins the source. They answer nothing when it is damaged.
std::optional<MotionJpegField> ParseMjpegAField(std::span<const u8> source, FieldPlace place);
std::optional<MotionJpegField> ParseMjpegBField(std::span<const u8> source, FieldPlace place,
                                                FieldSizes sizes);

// These take a field that was read from the other format. They answer false when it does not fit,
// or when its scan can't be converted.
bool WriteMjpegAField(const MotionJpegField& field, ByteWriter& writer);
bool WriteMjpegBField(const MotionJpegField& field, ByteWriter& writer);

}  // namespace jpeg
