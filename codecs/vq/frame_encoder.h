#pragma once

#include "codecs/vq/frame_writer.h"
#include "codecs/vq/rate_control.h"

// The road of a frame: planes, a plan for its blocks, vectors, codebooks, bytes.
namespace vq {

struct PictureFormat {
  int width = 0, height = 0;  // multiples of 4, above 0
  i16 depth = 0;              // 8 is indexed, 40 gray, all others are colour

  bool operator==(const PictureFormat&) const = default;
};

Coding CodingOf(i16 depth);

// All that a frame leaves for the next. As made, it stands for a decoder that has seen nothing.
struct History {
  PictureFormat format;
  std::vector<Planes> planes;        // of each strip, every block as it was when it was coded last
  std::vector<Codebooks> codebooks;  // of each strip
  RateMemory rate;
};

struct FrameOrder {
  Source source;
  PictureFormat format;
  SizeWish size;
  bool keyFrame = true;  // else there is one only where there is nothing to go on from, or at a cut
  const Palette* palette = nullptr;  // for depth 8
  Progress progress{};
};

struct EncodedFrame {
  std::span<u8> bytes;
  u8 similarity = 0;  // 0 a key frame; else 1 to 254 by the share of skipped blocks
  History history;    // takes the place of the old one once the frame is delivered
};

// Answers kBufferTooSmall, or the status with which the progress procedure stopped the work.
Status EncodeFrame(const FrameOrder& order, const History& before, std::span<u8> buffer,
                   EncodedFrame& frame);

}  // namespace vq
