#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "codecs/h263/encoder.h"
#include "codecs/h263/reference_decoder_testing.h"
#include "codecs/macroblocks/pictures_testing.h"

namespace h263 {

// The library's transform, in the order that the last row and column with a level call for.
inline reference::Block LibraryTransform(const reference::Block& levels, int quantiser,
                                         bool intra) {
  int row = 0, column = 0;
  for (int i = 0; i < 64; ++i)
    if (levels[i] != 0) row = i / 8, column = std::max(column, i % 8);
  using enum macroblocks::PassOrder;
  return LibraryInverse(levels, quantiser, intra,
                        row >= 4 && (column < 4 || row < column) ? kColumnsFirst : kRowsFirst);
}

// An encoder, and a decoder that has to show the very same after every frame.
class Sequence {
 public:
  explicit Sequence(PictureFormat format, FrameRequest first = {.spatialQuality = 512})
      : next(first), encoder_(std::make_unique<Encoder>(format)) {}

  Status Try(const film::Frame& frame, std::size_t room) {
    next.source = frame.Pixels();
    std::vector<u8> buffer(room);
    CodedFrame coded;
    if (const Status status = encoder_->Encode(next, refresh, buffer, coded)) return status;
    bytes.assign(buffer.begin(), buffer.begin() + coded.size);
    picture = decoder.Decode(bytes);
    EXPECT_TRUE(picture.planes == CopyOf(encoder_->Shown())) << "frame " << next.number;
    EXPECT_EQ(picture.unrestrictedVectors, !next.fast);
    EXPECT_EQ(coded.kind == FrameKind::kEmpty, Count(&Macroblock::Coded) == 0);
    EXPECT_TRUE(coded.kind != FrameKind::kKey ||
                Count(&Macroblock::Intra) == encoder_->Format().MacroblockCount());
    kinds += "KPE"[static_cast<int>(coded.kind)];
    ++next.number;
    return kSuccess;
  }

  // Answers the frame's letter in `kinds`.
  char Put(const film::Frame& frame) {
    EXPECT_EQ(Try(frame, 4 * encoder_->Format().LumaSamples()), kSuccess);
    return kinds.back();
  }

  FrameRequest next;
  Refresh refresh = Refresh::kByKeyFrames;
  std::string kinds;  // a letter a frame: key, predicted, empty
  std::vector<u8> bytes;
  reference::h263::Picture picture;
  reference::h263::Decoder decoder{LibraryTransform};

 private:
  using Macroblock = reference::h263::Macroblock;

  int Count(bool (Macroblock::*property)() const) const {
    return static_cast<int>(std::ranges::count_if(picture.macroblocks, property));
  }

  std::unique_ptr<Encoder> encoder_;
};

// At ten frames a second.
inline DataRate BytesPerFrame(int bytes) { return {bytes * 8 * 10.0, 0.1}; }

}  // namespace h263
