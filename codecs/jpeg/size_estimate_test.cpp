/*
 * Pins the size estimates to worked figures and checks that large pictures neither wrap around nor
 * exceed 32 bits.
 */
#include "codecs/jpeg/size_estimate.h"

#include <gtest/gtest.h>

namespace jpeg {
namespace {

TEST(SizeEstimate, FollowsQualityDepthAndFields) {
  EXPECT_EQ(EstimateMaxJpegSize(640, 480, 512), 1277098);
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kJpeg, 640, 480, false, 512, {}), 640025);
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kJpeg, 640, 480, true, 512, {}), 320750);
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kMotionJpegA, 640, 481, false, 512, {}),
            2 * MaxCompressedSize(StreamFormat::kJpeg, 640, 241, false, 512, {}));
  const std::array<u8, 100> blob{};
  // 110 is the Exif blob with 10 bytes of header, 118 the profile with 18 for its single segment.
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kJpeg, 640, 480, false, 512, {blob, blob}),
            640025 + 110 + 118);
}

TEST(SizeEstimate, DoesNotOverflow) {
  // 701100 blocks * 3072 is 2153779200 before the shift, already too much for a signed 32-bit
  // number.
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kJpeg, 8192, 5464, false, 1024, {}), 269223876);
  EXPECT_EQ(MaxCompressedSize(StreamFormat::kJpeg, 32767, 32767, false, 1024, {}), 0x7FFFFFFF);
}

}  // namespace
}  // namespace jpeg
