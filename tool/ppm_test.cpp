/*
 * Checks that ReadPpm scales samples to 8 bits behind an alpha of 0, and answers nothing for
 * headers or samples that it cannot use.
 */
#include "tool/ppm.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::optional<Picture> Read(const std::string& file) {
  return ReadPpm({reinterpret_cast<const u8*>(file.data()), file.size()});
}

TEST(Ppm, ReadsColoursAndSkipsComments) {
  // With 15 as the most, 1 becomes (255 + 7) / 15 = 17, and 'a' is first held at 15.
  const auto picture = Read("P6 # made by hand\n2 1\n15\nabc\x01\x02\x0F");
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->width, 2);
  EXPECT_EQ(picture->height, 1);
  EXPECT_EQ(picture->argb, (std::vector<u8>{0, 255, 255, 255, 0, 17, 34, 255}));
}

TEST(Ppm, RefusesWhatIsNotAWholePicture) {
  for (const char* file : {"", "P6", "P5 1 1 255 abc", "P6 1 1 255", "P6 1 1 255 ab",
                           "P6 0 1 255 abc", "P6 1 1 65535 abcdef", "P6 40000 1 255 abc",
                           "P6 32767 32767 255 abc", "P6 99999999999999999999 1 255 abc"})
    EXPECT_FALSE(Read(file)) << file;
}

}  // namespace
