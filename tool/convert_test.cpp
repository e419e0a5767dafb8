/*
 * Runs the convert command in a temporary folder and judges it by exit code, text and the file it
 * leaves. The fixture lays out a good picture, a file that is no picture and a picture that is too
 * wide. The tests decode the result, compare it between builds and go through the refusals.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "codecs/jpeg/decoder_testing.h"
#include "support/program_testing.h"
#include "support/same_bytes_testing.h"
#include "support/temporary_folder.h"

// The command as a person runs it.

namespace {

class ConvertCommand : public testing::Test {
 protected:
  ConvertCommand() {
    std::ofstream picture(folder_ / "red.ppm", std::ios::binary);
    picture << "P6 30 20 255 ";
    // One pixel is red 200, green 20, blue 40. None of the bytes is zero, where << would end the
    // string.
    for (int i = 0; i < 30 * 20; ++i) picture << "\xC8\x14\x28";
    std::ofstream(folder_ / "text") << "no picture";
    // One pixel wider than the limit of 32767, with all its 3 bytes a pixel present, so that only
    // the width is left to complain about.
    std::ofstream(folder_ / "wide.ppm") << "P6 32768 1 255 " << std::string(3 * 32768, 'x');
  }

  ProgramResult Run(const std::string& arguments) {
    return RunLumetra("convert " + arguments, folder_.Path());
  }

  const TemporaryFolder folder_;
};

TEST_F(ConvertCommand, WritesAJpegPicture) {
  // The default quality and both ends of the range.
  for (const char* quality : {"", " --quality 0", " --quality 1024"}) {
    const auto [code, text] = Run(std::string("red.ppm red.jpg") + quality);
    EXPECT_EQ(code, 0) << text;
    std::ifstream file(folder_ / "red.jpg", std::ios::binary);
    const std::vector<char> stream{std::istreambuf_iterator<char>(file), {}};
    const DecodedJpeg decoded =
        DecodeJpeg({reinterpret_cast<const u8*>(stream.data()), stream.size()});
    EXPECT_EQ(decoded.complaint, "");
    // Stops here on a wrong size, as the loop below would read past a shorter picture.
    ASSERT_EQ(decoded.rgb.size(), 3u * 30 * 20);
    // The mask undoes a signed char: \xC8 may read as -56, and becomes 200. JPEG loses a little,
    // hence the 5.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(decoded.rgb[i], "\xC8\x14\x28"[i] & 255, 5) << quality;
  }
}

TEST_F(ConvertCommand, TakesNamesWithAnyLetterAndIsTheSameOnBothBuilds) {
  rename(folder_ / "red.ppm", folder_ / u8"röt.ppm");
  const auto [code, text] = Run("röt.ppm 赤.jpg");
  ASSERT_EQ(code, 0) << text;
  std::ifstream file(folder_ / u8"赤.jpg", std::ios::binary);
  ExpectSameOnBothBuilds("picture", std::vector<u8>(std::istreambuf_iterator<char>(file), {}));
}

TEST_F(ConvertCommand, SaysWhatItCannotDo) {
  struct Case {
    const char* arguments;
    int code;
    const char* reason;
  };
  for (const Case& c : {
           Case{"red.ppm", 2, "Usage"},
           Case{"red.ppm red.jpg --quality", 2, "--quality: needs a whole number from 0 to 1024\n"},
           Case{"red.ppm red.jpg --quality 1025", 2, "from 0 to 1024, not 1025\nUsage"},
           Case{"red.ppm red.jpg --quality 5x", 2, "from 0 to 1024, not 5x\nUsage"},
           Case{"red.ppm red.jpg --loud 5", 2, "--loud: there is no such option\nUsage"},
           Case{"missing.ppm red.jpg", 1, "missing.ppm: cannot be opened: no such file or folder"},
           Case{". red.jpg", 1, ".: cannot be opened: it is a folder"},
           Case{"red.ppm red.png", 2, "red.png: does not end in .jpg"},
           Case{"text red.jpg", 1, "is not a whole PPM picture"},
           Case{"wide.ppm red.jpg", 1, "wider or higher than 32767 pixels"},
           Case{"red.ppm missing/red.jpg", 1, "cannot be written: no such file or folder"},
           Case{"red.ppm .", 1, ".: cannot be written: it is a folder"},
           Case{"red.ppm ./red.ppm", 1, "red.ppm: would be overwritten"},
       }) {
    const auto [code, text] = Run(c.arguments);
    EXPECT_EQ(code, c.code) << c.arguments;
    EXPECT_NE(text.find(c.reason), std::string::npos) << c.arguments << ": " << text;
  }
  // One look after the whole list is enough, as no case may leave a picture behind.
  EXPECT_FALSE(exists(folder_ / "red.jpg"));
}

}  // namespace
