#pragma once

#include "codecs/dv/encoder/pixel_reader.h"
#include "codecs/dv/frame_headers.h"

// The road of a picture, a segment at a time: pixel_reader fetches the samples of five macroblocks,
// forward_dct makes coefficients of them, rate_control chooses how coarsely the quantiser has to
// take them to make them fit, and segment_writer writes their codes.
namespace dv {

// Compresses pictures, one after the other, to frames of one variant.
class Encoder {
 public:
  explicit Encoder(Variant variant) : variant_(variant) {}

  // Compresses one picture at a quality of 0 to 1023. Answers false, with nothing done, when the
  // source has too few pixels or the frame is not FrameBytes() long.
  bool Compress(const Source& source, int quality, PictureFlags flags, std::span<u8> frame);

 private:
  Variant variant_;
  ColourTables colours_;
  Fixed coloursGamma_ = 0;  // that they are built for
  int frameCounter_ = 0;
};

}  // namespace dv
