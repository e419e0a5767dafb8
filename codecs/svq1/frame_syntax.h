#pragma once

#include <optional>

#include "codecs/macroblocks/plane.h"
#include "support/bit_writer.h"

// What stands before and behind the three planes of a frame.
namespace svq1 {

enum class FrameType : u8 { kKey, kPredicted, kDroppable };

constexpr int kLargestSize = 2047;

struct FrameHeader {
  u32 number = 0;
  FrameType type = FrameType::kKey;
  // Only key frames carry these, but every frame says whether there is a word or a text.
  int width = 0, height = 0;
  std::optional<u16> sequenceWord = {};
  std::span<const u8> text = {};  // at most 255 bytes
  bool packetChecksum = false, planeChecksum = false;
  bool hintFlag = false;
};

// CRC-16 with the polynomial 0x1021, the most significant bit first.
u16 Crc(std::span<const u8> bytes, u16 crc = 0);

class FrameWriter {
 public:
  // Writes the header.
  FrameWriter(const FrameHeader& header, std::span<u8> destination);

  BitWriter& Bits() { return bits_; }

  // Behind the planes. The rate control counts on this estimate, which can be a word too high.
  int EstimatedTrailerBits() const;
  int PaddingBits() const { return static_cast<int>(-bits_.BitPosition() % 8); }

  // Writes the trailer, and answers the frame's size if it fits. `shown` are the samples that the
  // plane checksum covers.
  std::optional<std::size_t> Finish(std::span<const macroblocks::ConstPlane> shown,
                                    f32 largestScale);

 private:
  void WriteKeyFields();
  void PatchHint(f32 largestScale);

  const FrameHeader header_;
  BitWriter bits_;
  std::size_t hintPosition_ = 0;
};

}  // namespace svq1
