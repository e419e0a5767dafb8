/*
 * Encodes pictures of one to eight pixels and reads them back, to check that no image chunk holds
 * fewer than four bytes of data.
 */
#include "formats/flic/flic_encoder.h"

#include <gtest/gtest.h>

namespace flic {
namespace {

TEST(FlicEncoder, NoImageIsTooShortForOtherReaders) {
  for (const std::size_t width : {1, 3, 8}) {
    FrameEncoder encoder(width, 1, Palette{}, true);
    // Black, a new picture, the same once more, and black again.
    for (const u8 index : {0, 5, 5, 0}) {
      const std::vector<u8> pixels(width, index);
      const std::span<const u8> bytes = encoder.Encode({pixels.data(), width, width, 1});
      Frame frame;
      ASSERT_EQ(ReadFrame(bytes, frame), kSuccess);
      EXPECT_EQ(frame.size, bytes.size());
      EXPECT_GE(frame.pixels.size(), 4u) << width << " pixels of " << +index;
    }
  }
}

}  // namespace
}  // namespace flic
