/*
 * Checks the encoder from outside, through the bytes of its frames and through what decoders make
 * of them. Flat pictures have codes that can be written down in advance; graded ones are decoded
 * by the project's decoder and by libdv and held to limits of loss. The other tests compare whole
 * frames to show which lines count, follow the frame counter and try buffers one byte short. Tests
 * that compare frames use a new encoder for each, since the counter would otherwise make them
 * differ.
 */
#include "codecs/dv/encoder/encoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "codecs/dv/decoder/decoder.h"
#include "codecs/dv/libdv_testing.h"
#include "support/byte_order.h"

namespace dv {
namespace {

constexpr Variant kNtsc{System::k525x60, Sampling::k411};
constexpr std::size_t kRowBytes = 2 * kPictureWidth;  // of '2vuy'

// The seed is fixed, so each run and each call with the same number of lines gives the same bytes.
std::vector<u8> RandomPicture(int lines) {
  std::mt19937 random(4);
  std::vector<u8> picture(kRowBytes * lines);
  std::ranges::generate(picture, [&] { return static_cast<u8>(random()); });
  return picture;
}

std::vector<u8> Compress(Encoder& encoder, std::span<const u8> picture, int quality,
                         PictureSize size = PictureSize::kFull) {
  std::vector<u8> frame(FrameBytes(System::k525x60));
  const Source source{picture, kRowBytes, SourceFormat::k2vuy, size};
  EXPECT_TRUE(encoder.Compress(source, quality, {}, frame));
  return frame;
}

TEST(DvEncoder, WritesFlatBlocksAsDcAndEnd) {
  std::vector<u8> picture(kRowBytes * 480);
  // Even bytes are chroma at its middle, 128; odd bytes are luma at 228, which is 100 above the
  // middle.
  for (std::size_t i = 0; i < picture.size(); ++i) picture[i] = i % 2 == 0 ? 128 : 228;
  Encoder encoder(kNtsc);
  const std::vector<u8> frame = Compress(encoder, picture, 1023);
  for (int sequence = 0; sequence < 10; ++sequence)
    for (int number = 0; number < kVideoBlocks; ++number) {
      const u8* block = &frame[sequence * kSequenceBytes + VideoBlock(number)];
      // A new encoder counts from 0, hence 0x90 without an addend; the sequence stands in the
      // upper four bits of the second byte.
      const u8 start[] = {0x90, static_cast<u8>(sequence << 4 | 7), static_cast<u8>(number), 0};
      ASSERT_TRUE(std::equal(std::begin(start), std::end(start), block));
      // The four luma areas are 14 bytes apart. The first nine bits of 0x6436 are 200, twice the
      // luma of 100, and the bits after them are the same 0x36 as in the chroma areas, whose DC is
      // 0.
      for (const int area : {4, 18, 32, 46}) ASSERT_EQ(LoadBig<u16>(block + area), 0x6436);
      for (const int area : {60, 70}) ASSERT_EQ(LoadBig<u16>(block + area), 0x0036);
    }
}

struct Difference {
  int largest = 0;
  f64 rms = 0;
};

// Both spans must be equally long and not empty: a difference in size is reported but does not
// stop the loop, which runs over the length of a. Bytes are promoted to int, so a[i] - b[i] can be
// negative without wrapping.
Difference Between(std::span<const u8> a, std::span<const u8> b) {
  EXPECT_EQ(a.size(), b.size());
  Difference difference;
  f64 squares = 0;
  for (std::size_t i = 0; i < a.size(); ++i) {
    difference.largest = std::max(difference.largest, std::abs(a[i] - b[i]));
    squares += (a[i] - b[i]) * (a[i] - b[i]);
  }
  difference.rms = std::sqrt(squares / a.size());
  return difference;
}

TEST(DvEncoder, PicturesComeBackFromTwoDecoders) {
  struct Case {
    int quality, grain;
    int largestLoss;
    f64 rmsLoss;
  };
  for (const Variant variant :
       {kNtsc, Variant{System::k625x50, Sampling::k420}, Variant{System::k625x50, Sampling::k411}})
    for (const Case& c : {Case{1023, 0, 4, 1}, Case{512, 0, 4, 1}, Case{256, 0, 4, 1},
                          Case{127, 0, 4, 1}, Case{0, 0, 12, 1.5}, Case{1023, 10, 24, 3},
                          Case{1023, 100, 255, 30}, Case{0, 100, 255, 60}}) {
      SCOPED_TRACE(testing::Message() << "quality " << c.quality << " grain " << c.grain);
      const std::vector<u8> picture = TestPicture(variant.system, c.grain);
      const std::vector<u8> as2vuy = As2vuy(picture);
      const Source source{as2vuy, kRowBytes, SourceFormat::k2vuy, PictureSize::kFull};
      std::vector<u8> frame(FrameBytes(variant.system));
      ASSERT_TRUE(Encoder(variant).Compress(source, c.quality, {}, frame));

      std::vector<u8> decoded(picture.size());
      ASSERT_TRUE(Decoder(variant, PixelFormat::kYuvs).Decode(frame, {decoded, kRowBytes}));
      // The decoder writes 'yuvs', so the loss is measured against the picture as it was before
      // As2vuy.
      const Difference loss = Between(decoded, picture);
      EXPECT_LE(loss.largest, c.largestLoss);
      EXPECT_LT(loss.rms, c.rmsLoss);

      // Here the original picture plays no part: both decoders get the same frame and may differ
      // only by their rounding, so a frame that only our own decoder understands would fail.
      LibdvDecoder libdv;
      const Difference rounding = Between(decoded, libdv.Decode(frame));
      EXPECT_LE(rounding.largest, 3);
      EXPECT_LT(rounding.rms, 1);
    }
}

TEST(DvEncoder, CountsFramesToTwelve) {
  const std::vector<u8> picture = RandomPicture(480);
  Encoder encoder(kNtsc);
  // Fourteen frames go past the wrap: the twelfth carries 11, the thirteenth 0 and the fourteenth
  // 1. Video and VAUX blocks must agree on the number.
  for (int i = 0; i < 14; ++i) {
    const std::vector<u8> frame = Compress(encoder, picture, 0);
    EXPECT_EQ(frame[VideoBlock(0)], 0x90 + i % 12);
    EXPECT_EQ(frame[VauxBlock(0)], 0x50 + i % 12);
  }
}

TEST(DvEncoder, TakesOneFieldBelowHalfTheQuality) {
  const std::vector<u8> picture = RandomPicture(480);
  std::vector<u8> firstField, otherSecondField = picture;
  // Even lines are gathered into a picture of 240 lines, while the odd lines of the copy are
  // blanked.
  for (std::size_t line = 0; line < 480; line += 2) {
    const auto start = picture.begin() + line * kRowBytes;
    firstField.insert(firstField.end(), start, start + kRowBytes);
    std::fill_n(otherSecondField.begin() + (line + 1) * kRowBytes, kRowBytes, u8{0});
  }
  // 511 and 512 lie on either side of the change. Below it, blanking the second field or leaving
  // it out must give the same frame to the byte; from it on, both must change the frame.
  for (const int quality : {0, 1, 256, 511, 512, 1023}) {
    Encoder a(kNtsc), b(kNtsc), c(kNtsc);
    const std::vector<u8> frame = Compress(a, picture, quality);
    EXPECT_EQ(frame == Compress(b, otherSecondField, quality), quality < 512);
    EXPECT_EQ(frame == Compress(c, firstField, quality, PictureSize::kField), quality < 512);
  }
}

TEST(DvEncoder, RefusesBuffersOfTheWrongSize) {
  const std::vector<u8> picture = RandomPicture(480);
  const auto compress = [&](std::size_t pictureBytes, std::size_t frameBytes) {
    std::vector<u8> frame(frameBytes);
    const Source source{std::span(picture).first(pictureBytes), kRowBytes, SourceFormat::k2vuy,
                        PictureSize::kFull};
    return Encoder(kNtsc).Compress(source, 1023, {}, frame);
  };
  // The rows have no padding, so the last byte of the picture is a pixel's and cannot be missed.
  EXPECT_TRUE(compress(picture.size(), 120000));
  EXPECT_FALSE(compress(picture.size() - 1, 120000));
  EXPECT_FALSE(compress(picture.size(), 119999));
}

}  // namespace
}  // namespace dv
