/*
 * Reads arbitrary bytes as a segment at half and full size and runs both inverse transforms on its
 * blocks, trapping if the full-size samples differ. The seed is a segment of an encoded frame, so
 * that the fuzzer starts from valid codes.
 */
#include <algorithm>

#include "codecs/dv/decoder/inverse_dct.h"
#include "codecs/dv/decoder/segment_reader.h"
#include "codecs/dv/encoder/encoder.h"
#include "support/fuzz_target.h"

using namespace dv;

// Any bytes make a segment, and both forms of the transform make the same samples of it.
int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  std::array<u8, kSegmentBytes> bytes{};
  // Shorter input leaves zeros at the end, and bytes past kSegmentBytes are ignored.
  std::copy_n(data, std::min(size, bytes.size()), bytes.begin());
  for (const PictureSize pictureSize : {PictureSize::kHalf, PictureSize::kFull}) {
    DecodedSegment segment;
    ReadSegment(bytes, pictureSize, segment);
    for (DecodedMacroblock& macroblock : segment.macroblocks)
      for (DecodedBlock& block : macroblock) {
        // The transforms work in place, so the second needs its own copy of the coefficients.
        DecodedBlock plain = block;
        InverseDct(block, pictureSize);
        PlainInverseDct(plain, pictureSize);
        if (pictureSize == PictureSize::kFull && !std::ranges::equal(block.values, plain.values))
          __builtin_trap();
      }
  }
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  std::vector<u8> picture(2 * kPictureWidth * 480), frame(FrameBytes(System::k525x60));
  for (std::size_t i = 0; i < picture.size(); ++i) picture[i] = static_cast<u8>(i * i >> 9);
  Encoder({System::k525x60, Sampling::k411})
      .Compress({picture, 2 * kPictureWidth, SourceFormat::k2vuy, PictureSize::kFull}, 1023, {},
                frame);
  const auto segment = frame.begin() + VideoBlock(0);
  return {{segment, segment + kSegmentBytes}};
}
