/*
 * Finds by halving steps the JPEG quality at which a frame fits a given size, then compresses
 * further frames at that quality.
 */
#include "codecs/jpeg_yardstick_testing.h"

#include <stdexcept>

JpegYardstick::JpegYardstick(const film::Frame& frame, std::size_t bytes)
    : buffer_(frame.bytes.size() + 4096) {
  context_.sampling = jpeg::Sampling::k420;
  // A step stays only if the frame still fits, so this ends at the largest fitting quality from 0
  // to 1023, provided that the size grows with the quality.
  for (u32 step = 512; step > 0; step /= 2) {
    quality_ += step;
    if (Compress(frame) > bytes) quality_ -= step;
  }
}

std::size_t JpegYardstick::Compress(const film::Frame& frame) {
  jpeg::BandRequest request{};
  request.source = {jpeg::SourceFormat::kArgb, frame.bytes.data(), frame.RowBytes(), frame.width,
                    frame.height};
  request.firstBand = request.lastBand = true;
  request.frameHeight = frame.height;
  request.quality = quality_;
  request.destination = buffer_;
  u32 size = 0;
  if (jpeg::JpegBandCompress(context_, request, size) != kSuccess)
    throw std::runtime_error("the yardstick failed");
  return size;
}
