#pragma once

#include <span>

#include "codecs/frame_output.h"
#include "codecs/jpeg/motion_jpeg_header.h"
#include "codecs/jpeg/scan_format.h"

namespace jpeg {

struct ScanSize {
  u16 width, height;  // of the field, where a frame has two
  u16 horizontalDpi, verticalDpi;
};

// Blobs of the caller's that a frame carries; empty when there are none.
struct Attachments {
  std::span<const u8> exif;  // 'jpeg' only, in place of the JFIF segment
  std::span<const u8> iccProfile;
};

// A profile is cut into segments of that many bytes, each with a header.
constexpr std::size_t kIccPieceSize = 32000;

// Writes all that precedes the entropy-coded data of a scan. For Motion-JPEG it leaves the field's
// own header empty, since the sizes in it come last, and answers where it lies and what is known
// of it.
struct FieldIndex {
  u32 position = 0;  // of the MotionJpegHeader in the output
  MotionJpegHeader header;
};
Status WriteJpegHeaders(const ScanFormat& format, const ScanSize& size,
                        const Attachments& attachments, FrameOutput& output, FieldIndex& index);

}  // namespace jpeg
