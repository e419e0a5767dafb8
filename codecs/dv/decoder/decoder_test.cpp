/*
 * Checks the decoder from whole frame to finished picture in three ways: against pixels known
 * beforehand, against libdv, and against its own output in other sizes. Frames come either from
 * FlatFrame, which writes the blocks by hand, or from the libdv encoder by way of
 * EncodedTestPicture. The Decode helper sizes the picture exactly and expects success, so the
 * tests that use it also check that a picture without a byte to spare is accepted.
 */
#include "codecs/dv/decoder/decoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "codecs/dv/frame_headers.h"
#include "codecs/dv/libdv_testing.h"
#include "support/byte_order.h"

namespace dv {
namespace {

constexpr Variant k525{System::k525x60, Sampling::k411};
constexpr Variant k625{System::k625x50, Sampling::k420};
constexpr Variant k625At411{System::k625x50, Sampling::k411};

constexpr PixelFormat kFormats[] = {PixelFormat::k2vuy, PixelFormat::kYuvs, PixelFormat::kV408,
                                    PixelFormat::kR408};
constexpr PictureSize kSizes[] = {PictureSize::kFull, PictureSize::kField, PictureSize::kHalf};

std::vector<u8> Decode(std::span<const u8> frame, const Decoder& decoder) {
  const std::size_t rowBytes = decoder.LineBytes();
  std::vector<u8> picture(rowBytes * decoder.Height());
  EXPECT_TRUE(decoder.Decode(frame, {picture, rowBytes}));
  return picture;
}

std::vector<u8> EncodedTestPicture(System system, int grain) {
  LibdvEncoder encoder(system);
  const std::span<const u8> frame = encoder.Encode(TestPicture(system, grain));
  // A copy, since the encoder that made the bytes ends with this function.
  return {frame.begin(), frame.end()};
}

// A frame whose blocks hold a DC and the end of the block.
std::vector<u8> FlatFrame(Variant variant, int luma, int cb, int cr) {
  std::vector<u8> frame(FrameBytes(variant.system));
  WriteFrameHeaders(frame, variant, {}, 0);
  // The DC takes the top 9 bits and counts half levels from 128; DCT mode and class stay 0, and
  // 0110 ends the block. For 100 the DC is -56; the reader scales it to -1792, and (-1792 + 8224)
  // >> 6 gives 100 again.
  const auto area = [](int sample) { return static_cast<u16>((sample - 128) * 2 << 7 | 0b0110); };
  for (int sequence = 0; sequence < SequenceCount(variant.system); ++sequence)
    for (int block = 0; block < kVideoBlocks; ++block) {
      u8* const bytes = &frame[sequence * kSequenceBytes + VideoBlock(block)];
      // The areas start after 4 bytes of ID and status: four of 14 bytes for luma, then 10 bytes
      // each for Cr and Cb.
      for (const int offset : {4, 18, 32, 46}) StoreBig(bytes + offset, area(luma));
      StoreBig(bytes + 60, area(cr));
      StoreBig(bytes + 70, area(cb));
    }
  return frame;
}

// The example that the format's description gives: 64 36 in each luma area.
TEST(DvDecoder, AFlatFrameGivesTheSamePixelEverywhere) {
  struct Case {
    PixelFormat format;
    std::vector<u8> pixels;
  };
  for (const Variant variant : {k525, k625, k625At411}) {
    const std::vector<u8> frame = FlatFrame(variant, 228, 100, 150);
    // With gamma 1 this luma passes unchanged, but r408 counts from black: 228 - 16 = 212. The
    // opaque alpha is 255 there and 235 in v408.
    for (const Case& c : {
             Case{PixelFormat::k2vuy, {100, 228, 150, 228}},
             Case{PixelFormat::kYuvs, {228, 100, 228, 150}},
             Case{PixelFormat::kV408, {100, 228, 150, 235}},
             Case{PixelFormat::kR408, {255, 212, 100, 150}},
         })
      for (const PictureSize size : kSizes) {
        const std::vector<u8> picture = Decode(frame, {variant, c.format, size});
        for (std::size_t i = 0; i < picture.size(); ++i)
          ASSERT_EQ(picture[i], c.pixels[i % 4]) << i;
      }
  }
}

TEST(DvDecoder, AgreesWithAnotherDecoder) {
  for (const Variant variant : {k525, k625})
    for (const int grain : {0, 8, 60}) {
      const std::vector<u8> frame = EncodedTestPicture(variant.system, grain);
      const std::vector<u8> ours = Decode(frame, {variant, PixelFormat::kYuvs});
      LibdvDecoder libdv;
      const std::span<const u8> theirs = libdv.Decode(frame);
      ASSERT_EQ(ours.size(), theirs.size());
      int most = 0;
      f64 squares = 0;
      for (std::size_t i = 0; i < ours.size(); ++i) {
        most = std::max(most, std::abs(ours[i] - theirs[i]));
        squares += (ours[i] - theirs[i]) * (ours[i] - theirs[i]);
      }
      // Two decoders may round differently, so a single byte may be off by 3, but the root mean
      // square error must stay under one level.
      EXPECT_LE(most, 3);
      EXPECT_LT(std::sqrt(squares / ours.size()), 1);
    }
}

// The field picture is every other line of the full one.
TEST(DvDecoder, TheFieldPictureIsTheFirstField) {
  for (const Variant variant : {k525, k625}) {
    const std::vector<u8> frame = EncodedTestPicture(variant.system, 20);
    for (const PixelFormat format : kFormats) {
      const std::vector<u8> full = Decode(frame, {variant, format});
      const std::vector<u8> field = Decode(frame, {variant, format, PictureSize::kField});
      const std::size_t rowBytes = kPictureWidth * BytesPerPixel(format);
      for (std::size_t at = 0; at < field.size(); at += rowBytes)
        ASSERT_TRUE(std::equal(&field[at], &field[at] + rowBytes, &full[2 * at])) << at / rowBytes;
    }
  }
}

// It leaves out high frequencies, so this holds for smooth pictures, and there not exactly.
TEST(DvDecoder, TheHalfSizePictureIsTheFieldAtHalfTheWidth) {
  for (const Variant variant : {k525, k625}) {
    const std::vector<u8> frame = EncodedTestPicture(variant.system, 0);
    for (const PixelFormat format : {PixelFormat::k2vuy, PixelFormat::kV408}) {
      const std::vector<u8> field = Decode(frame, {variant, format, PictureSize::kField});
      const std::vector<u8> half = Decode(frame, {variant, format, PictureSize::kHalf});
      ASSERT_EQ(half.size(), field.size() / 2);
      // Which bytes of 8 in the field picture make the 4 bytes of the same pixels in the half one.
      constexpr int kOf2vuy[4][2] = {{0, 4}, {1, 3}, {2, 6}, {5, 7}};
      constexpr int kOfV408[4][2] = {{0, 4}, {1, 5}, {2, 6}, {3, 7}};
      const auto& sources = format == PixelFormat::k2vuy ? kOf2vuy : kOfV408;
      f64 squares = 0;
      for (std::size_t i = 0; i < half.size(); ++i) {
        // Four bytes here stand for eight there: for i = 5, from points at byte 8, and in 2vuy
        // that luma is compared with the mean of bytes 9 and 11.
        const u8* const from = &field[2 * (i - i % 4)];
        const f64 mean = (from[sources[i % 4][0]] + from[sources[i % 4][1]]) / 2.0;
        squares += (half[i] - mean) * (half[i] - mean);
      }
      EXPECT_LT(std::sqrt(squares / half.size()), 1.5);
    }
  }
}

TEST(DvDecoder, RefusesCutFramesAndSmallPictures) {
  const std::vector<u8> frame = FlatFrame(k625, 128, 128, 128);
  const Decoder decoder(k625, PixelFormat::k2vuy);
  std::vector<u8> picture(1500 * 575 + 1440, 7);
  const std::span<u8> bytes = picture;
  EXPECT_FALSE(decoder.Decode(std::span(frame).first(frame.size() - 1), {bytes, 1500}));
  EXPECT_FALSE(decoder.Decode(frame, {bytes.first(bytes.size() - 1), 1500}));
  // The fill value 7 shows that both refusals left the picture untouched.
  EXPECT_EQ(std::ranges::count(picture, 7), std::ssize(picture));
  EXPECT_TRUE(decoder.Decode(frame, {bytes, 1500}));
}

TEST(DvDecoder, DamagedFramesStillGivePictures) {
  std::mt19937 random(7);
  for (const Variant variant : {k525, k625, k625At411}) {
    const std::vector<u8> good = EncodedTestPicture(variant.system, 30);
    for (const int damaged : {100, 10000, 1000000}) {
      std::vector<u8> frame = good;
      // Positions may repeat, and headers are hit as well as video blocks. Only the return value
      // is checked, since damage must not make Decode refuse a frame of full length.
      for (int i = 0; i < damaged; ++i) frame[random() % frame.size()] = static_cast<u8>(random());
      for (const PictureSize size : kSizes)
        for (const PixelFormat format : kFormats) Decode(frame, {variant, format, size});
    }
  }
}

}  // namespace
}  // namespace dv
