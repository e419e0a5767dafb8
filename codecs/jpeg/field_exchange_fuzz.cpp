/*
 * Runs arbitrary bytes through the table reader and the field chooser, and joins the fields found
 * into a buffer of exactly their size.
 */
#include "codecs/jpeg/field_exchange.h"
#include "codecs/jpeg/field_exchange_testing.h"
#include "codecs/jpeg/quant_segments.h"
#include "support/fuzz_target.h"

// The bytes are taken as a frame of either format, and as quantisation-table segments.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  // Both fields come from the first frame, in exchanged order, so the empty second frame is not
  // looked at.
  constexpr u32 kSwapped = 0x06;
  const std::span<const u8> bytes(data, size);
  jpeg::ReadQuantTableSegments(bytes);
  for (const bool hasMarkers : {false, true})
    if (const auto fields = jpeg::ChooseFields(kSwapped, bytes, {}, hasMarkers)) {
      std::vector<u8> output(fields->Size());
      JoinFields(*fields, output);
    }
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  // The length 67 counts itself, the id byte and 64 steps; with the two marker bytes that makes
  // 69.
  std::vector<u8> segment{0xFF, 0xDB, 0, 67, 1};
  segment.resize(69, 9);
  return {FrameOfLevels(jpeg::StreamFormat::kMotionJpegA, 16, 16, 20, 200),
          FrameOfLevels(jpeg::StreamFormat::kMotionJpegB, 16, 16, 20, 200), segment};
}
