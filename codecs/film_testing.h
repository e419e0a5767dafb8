#pragma once

#include <algorithm>
#include <vector>

#include "codecs/macroblocks/source_pixels.h"

// Frames for the tests and timings of video compressors. They are made in integers, so every build
// gets the same.
namespace film {

using macroblocks::SourceFormat;

struct Frame {
  SourceFormat format = SourceFormat::kArgb;
  int width = 0, height = 0;
  std::vector<u8> bytes;  // rows without gaps, and nothing behind the last

  int RowBytes() const { return BytesOfRow(format, width); }
  macroblocks::SourcePixels Pixels() const {
    return {format, {bytes.data(), RowBytes()}, width, height};
  }
};

// A frame of 32 bits whose pixels are colourAt(x, y), a macroblocks::Rgb.
template <class ColourAt>
Frame Paint(int width, int height, ColourAt colourAt) {
  Frame frame{SourceFormat::kArgb, width, height, std::vector<u8>(std::size_t{4} * width * height)};
  u8* next = frame.bytes.data();
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const macroblocks::Rgb colour = colourAt(x, y);
      for (const u8 byte : {u8{255}, colour.red, colour.green, colour.blue}) *next++ = byte;
    }
  return frame;
}

// A coloured texture with soft shades, fine grain and sharp edges. The plain Shot{} is what
// benchmarks mean by moving texture with noise.
struct Shot {
  int scene = 0;                          // another number is a cut
  macroblocks::MotionVector pan{15, -6};  // sixths of a pixel that the view moves in each frame
  bool withObject = true;                 // a rectangle that moves another way
  int noise = 3;                          // the most that a sample is off, anew in each frame
  int brightness = 256;                   // 0 is black
};

Frame Film(int width, int height, int frameNumber, const Shot& shot = {});

// All that a compressor meets, in kMixedFrames frames and then again: pans of whole and broken
// pixels in all directions, standing still, a cut, a fade, black, and heavy noise.
constexpr int kMixedFrames = 24;
Frame Mixed(int width, int height, int frameNumber);

// A dim picture, and after a cut a bright one full of detail. Each stands still.
Frame Still(int width, int height, bool afterCut);

// A still picture with sharp detail everywhere, as a photograph has.
Frame Photograph(int width, int height, int scene);

struct TimedFrame {
  Frame frame;
  f64 seconds;
  bool isSettled = false;  // there was time to make it sharp, or it stands for seconds
};

// What people make of pictures, between black bars: black, of which the first frame is cut short, a
// moving scene, a title, a photograph, slides that push each other away and stay for some seconds,
// and another photograph.
std::vector<TimedFrame> SlideShow(int width, int height);

struct CompressedShow {
  f64 worstPsnr = 99;  // of the settled frames
  f64 usedRate = 0;    // 1 is all
};

// compress(frame, seconds) answers a frame's size and PSNR.
template <class Compress>
CompressedShow CompressSlideShow(int width, int height, f64 bytesPerSecond, Compress compress) {
  CompressedShow result;
  f64 bytes = 0, allowed = 0;
  for (const auto& [frame, seconds, isSettled] : SlideShow(width, height)) {
    const auto [size, psnr] = compress(frame, seconds);
    if (isSettled) result.worstPsnr = std::min<f64>(result.worstPsnr, psnr);
    bytes += static_cast<f64>(size);
    allowed += bytesPerSecond * seconds;
  }
  result.usedRate = bytes / allowed;
  return result;
}

// Every byte is random: as hard to compress as a frame can be.
Frame Noise(int width, int height, u32 seed, SourceFormat format = SourceFormat::kArgb);

// The same picture, which has 32 bits, in another format.
Frame InFormat(const Frame& frame, SourceFormat format);

}  // namespace film
