#pragma once

#include "codecs/film_testing.h"
#include "codecs/jpeg/frame_compressor.h"

// The library's JPEG compressor, 4:2:0, which the video compressors are measured against. Frames
// have 32 bits.
class JpegYardstick {
 public:
  // Takes the quality at which that frame comes to about so many bytes.
  JpegYardstick(const film::Frame& frame, std::size_t bytes);

  // Answers the bytes. The frame has the size of the first.
  std::size_t Compress(const film::Frame& frame);
  u32 Quality() const { return quality_; }

 private:
  jpeg::JpegEncoderContext context_;
  std::vector<u8> buffer_;
  u32 quality_ = 0;
};
