#pragma once

#include <vector>

#include "codecs/jpeg/frame_compressor.h"

// A Motion-JPEG frame of two fields: noise on a level for the even rows, and on one for the odd.
inline std::vector<u8> FrameOfLevels(jpeg::StreamFormat stream, int width, int height, u8 even,
                                     u8 odd) {
  std::vector<u8> pixels;
  for (u32 i = 0, count = width * height; i < count; ++i)
    pixels.push_back(static_cast<u8>((i / width % 2 ? odd : even) + (i * i * 2654435761u >> 28)));
  jpeg::JpegEncoderContext context;
  context.stream = stream;
  std::vector<u8> frame(2 * pixels.size() + 4096);
  jpeg::BandRequest band{};
  band.source = {jpeg::SourceFormat::kGray, pixels.data(), width, width, height};
  band.firstBand = band.lastBand = band.gray = true;
  band.frameHeight = height;
  band.quality = 768;
  band.destination = frame;
  u32 size = 0;
  frame.resize(JpegBandCompress(context, band, size) == kSuccess ? size : 0);
  return frame;
}
