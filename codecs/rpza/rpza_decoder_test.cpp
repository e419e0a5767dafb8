/*
 * Checks the decoder against a second, reference decoder and against patterns written out by hand.
 * Random elements are drawn into a canvas prefilled with 0x55, so that pixels which the data skips
 * can be told from drawn ones, and the result is compared pixel by pixel at the picture's size and
 * at twice that. Other tests pin down the dither patterns, the 16th bit, the reading of damaged
 * rows, drawing in bands, and that no more bytes are reported used than were given. The generators
 * have fixed seeds, so a failure repeats.
 */
#include "codecs/rpza/rpza_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/pixels/colour_lookup_testing.h"
#include "codecs/pixels/format.h"
#include "codecs/rpza/reference_decoder_testing.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "os/memory.h"

namespace rpza {
namespace {

using Bytes = std::vector<u8>;

constexpr FourCC kFormats[] = {pixels::k555,  pixels::kLittle555, pixels::kLittle565,
                               pixels::kArgb, pixels::kAbgr,      pixels::kBgra,
                               pixels::kRgba, pixels::kIndexed};

// A picture in memory that is exactly as large as the decoder was told, and aligned as the
// host's: dithering follows the address.
struct Canvas {
  Canvas(FourCC pixelFormat, int w, int h, int pictureScale = 1)
      : format(pixelFormat),
        width(w),
        height(h),
        scale(pictureScale),
        rowBytes(w * scale * pixels::BytesPerPixel(format)),
        memory(AllocateAligned(rowBytes * h * scale), FreeAligned),
        bytes(static_cast<u8*>(memory.get()), rowBytes * h * scale) {
    std::ranges::fill(bytes, 0x55);
  }

  // Width and height go in unscaled, in the picture's pixels, while rowBytes already counts the
  // doubled row.
  std::size_t Draw(std::span<const u8> data, int blocksAcross) {
    return FindDecoder(format, scale == 2)(
        data, blocksAcross, {bytes.data(), rowBytes, width, height, TestColourLookup()});
  }

  // x and y count destination pixels, so callers multiply by the scale themselves.
  Bytes Pixel(int x, int y) const {
    const int size = pixels::BytesPerPixel(format);
    const auto first = bytes.begin() + y * rowBytes + x * size;
    return {first, first + size};
  }

  FourCC format;
  // rowBytes is computed from the members before it, and memory and bytes from rowBytes, so the
  // order of declaration is the order in which the constructor needs them.
  int width, height, scale, rowBytes;
  std::shared_ptr<void> memory;
  std::span<u8> bytes;
};

// Block rows of random elements, as an encoder may write them.
Bytes RandomData(std::mt19937& random, int blocksAcross, int blockRows) {
  Bytes data;
  const auto put = [&](int count) {
    while (count-- > 0) data.push_back(static_cast<u8>(random()));
  };
  for (int row = 0; row < blockRows; ++row)
    for (int left = blocksAcross; left > 0;) {
      // A run never passes the end of its row, since that would count as damage. With 5 blocks
      // left it is 1 to 5, with 38 left 1 to 32, which the low five bits of the first byte hold as
      // run - 1.
      const int run = static_cast<int>(random() % std::min(left, 32)) + 1;
      const std::size_t start = data.size();
      switch (random() % 5) {
        case 0:
          data.push_back(static_cast<u8>(0x80 + run - 1));
          left -= run;
          break;
        case 1:
          data.push_back(static_cast<u8>(0xA0 + run - 1));
          put(2);
          left -= run;
          break;
        case 2:
          data.push_back(static_cast<u8>(0xC0 + run - 1));
          // Two colours take 4 bytes and each block 4 bytes of indices: a run of 3 is 1 + 4 + 12 =
          // 17 bytes.
          put(4 + 4 * run);
          left -= run;
          break;
        case 3:
          put(8);
          // Blocks without a leading run byte are told apart by two top bits. Clear in the first
          // byte, it means that a colour stands there; in the third byte, set means four colours
          // and clear means sixteen. Unforced random bits could turn the block into another
          // element and upset the count of blocks in the row.
          data[start] &= 0x7F;
          data[start + 2] |= 0x80;
          --left;
          break;
        default:
          put(32);
          data[start] &= 0x7F;
          data[start + 2] &= 0x7F;
          --left;
      }
    }
  return data;
}

// The bytes that a colour of the reference decoder has in a format; formats with a 16th bit may
// hold anything there.
Bytes ReferencePixel(FourCC format, rpza_reference::Colour c) {
  const auto byte = [](int value) { return static_cast<u8>(value); };
  const int word = c.red << 10 | c.green << 5 | c.blue;
  switch (format) {
    case pixels::k555:
      return {byte(word >> 8), byte(word)};
    case pixels::kLittle555:
      return {byte(word), byte(word >> 8)};
    case pixels::kLittle565: {
      // Green gains a sixth bit by repeating its lowest one: 31 becomes 63, 2 becomes 4 and 1
      // becomes 3.
      const int wide = c.red << 11 | (2 * c.green + c.green % 2) << 5 | c.blue;
      return {byte(wide), byte(wide >> 8)};
    }
    case pixels::kArgb:
      return {255, byte(c.red), byte(c.green), byte(c.blue)};
    case pixels::kAbgr:
      return {255, byte(c.blue), byte(c.green), byte(c.red)};
    case pixels::kBgra:
      return {byte(c.blue), byte(c.green), byte(c.red), 255};
    // This is kRgba, the only format left, because the caller passes over kIndexed.
    default:
      return {byte(c.red), byte(c.green), byte(c.blue), 255};
  }
}

TEST(RpzaDecoder, DrawsWhatTheReferenceDecoderDraws) {
  std::mt19937 random(1);
  // 149 = 37 x 4 + 1 and 14 = 3 x 4 + 2, so the last block across shows one column and the last
  // block row two lines. A row is also long enough for runs of 32.
  constexpr int kWidth = 149, kHeight = 14;
  const int blocksAcross = WholeBlocks(kWidth);
  for (const FourCC format : kFormats) {
    if (format == pixels::kIndexed) continue;
    const Bytes data = RandomData(random, blocksAcross, WholeBlocks(kHeight));
    Bytes frame(kHeaderBytes);
    frame.insert(frame.end(), data.begin(), data.end());
    // The header takes the size of the whole frame, so it is stored after the elements are in
    // place. Only the reference decoder reads it; the tested one starts at the elements.
    StoreFrameHeader(std::span(frame).first<kHeaderBytes>(), frame.size());

    const bool words = pixels::BytesPerPixel(format) == 2;
    // No drawn component is negative, so -1 marks the pixels that skips left alone.
    constexpr rpza_reference::Colour kUntouched{-1, -1, -1};
    rpza_reference::Picture expected(kWidth, kHeight, kUntouched);
    ASSERT_EQ(rpza_reference::Decode(frame,
                                     words ? rpza_reference::Components::kFiveBits
                                           : rpza_reference::Components::kEightBits,
                                     expected),
              "");

    Canvas normal(format, kWidth, kHeight), doubled(format, kWidth, kHeight, 2);
    EXPECT_EQ(normal.Draw(data, blocksAcross), data.size());
    EXPECT_EQ(doubled.Draw(data, blocksAcross), data.size());
    // The 16th bit is cleared before comparing, in whichever byte holds it. The fill survives
    // this, as 0x55 & 0x7F is still 0x55.
    const auto pixel = [&](const Canvas& canvas, int x, int y) {
      Bytes bytes = canvas.Pixel(x, y);
      if (format == pixels::k555) bytes[0] &= 0x7F;
      if (format == pixels::kLittle555) bytes[1] &= 0x7F;
      return bytes;
    };
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        const rpza_reference::Colour colour = expected.At(x, y);
        const Bytes bytes =
            colour == kUntouched ? Bytes(words ? 2 : 4, 0x55) : ReferencePixel(format, colour);
        ASSERT_EQ(pixel(normal, x, y), bytes) << format << " at " << x << ", " << y;
        for (int i = 0; i < 4; ++i)
          ASSERT_EQ(pixel(doubled, 2 * x + i % 2, 2 * y + i / 2), bytes)
              << format << " twice its size at " << x << ", " << y;
      }
  }
}

// The row of 8-bit pixels as dither levels, each after the number of its colour's entry.
std::string Levels(const Canvas& canvas, int y, int count) {
  std::string text;
  for (int x = 0; x < count; ++x) {
    const u8 index = canvas.Pixel(x, y)[0];
    // Index 13 gives "d1": entry 13 / 4 = 3 and level 13 % 4 = 1.
    text += static_cast<char>('a' + index / 4);
    text += static_cast<char>('0' + index % 4);
  }
  return text;
}

TEST(RpzaDecoder, DithersEachKindOfBlockInItsOwnPattern) {
  // Colours 0, 2, 4 and 6 have the lookup's entries a, b, c and d.
  const Bytes single{0xA0, 0, 4};
  // Colour 6 comes first, then colour 0 with its top bit set. Index 0 picks the second and index 3
  // the first, so the index bytes 0x00 and 0xFF draw rows of a and d in turn.
  const Bytes four{0, 6, 0x80, 0, 0x00, 0xFF, 0x00, 0xFF};
  Bytes sixteen;
  for (int i = 0; i < 16; ++i) sixteen.insert(sixteen.end(), {0, static_cast<u8>(i % 4 * 2)});
  struct Case {
    const Bytes& data;
    int scale;
    std::vector<std::string> rows;
  };
  for (const Case& c : {
           Case{single, 1, {"c1c2c3c0", "c0c1c2c3", "c2c3c0c1", "c3c0c1c2"}},
           Case{single,
                2,
                {"c1c2c3c0c0c1c2c3", "c0c1c2c3c2c3c0c1", "c2c3c0c1c3c0c1c2", "c3c0c1c2c2c3c0c1",
                 "c1c2c3c0c0c1c2c3"}},
           Case{four, 1, {"a1a0a2a3", "d2d3d1d0", "a3a0a2a1", "d0d1d3d2"}},
           Case{four, 2, {"a1a2a0a1a2a3a3a0", "a3a0a2a3a0a1a1a2", "d2d3d3d0d1d2d0d1"}},
           Case{sixteen, 1, {"a3b3c3d3", "a2b2c2d2", "a1b1c1d1", "a0b0c0d0"}},
           Case{sixteen, 2, {"a0a3b2b1c0c3d2d1", "a2a1b0b3c2c1d0d3", "a3a2b1b0c3c2d1d0"}},
       }) {
    Canvas canvas(pixels::kIndexed, 4, 4, c.scale);
    canvas.Draw(c.data, 1);
    // Only the listed rows are compared. At twice the size two canvas rows come from one picture
    // row, so d first appears in the third row.
    for (std::size_t y = 0; y < c.rows.size(); ++y)
      EXPECT_EQ(Levels(canvas, static_cast<int>(y), 4 * c.scale), c.rows[y])
          << c.data.size() << " bytes, scale " << c.scale << ", row " << y;
  }
}

TEST(RpzaDecoder, KeepsTheSixteenthBitWhereDestinationsHaveRoom) {
  Bytes sixteen(32, 0xFF);
  // Pixels 0 and 1 must have clear top bits to mark a block of sixteen colours, so the test looks
  // at pixel 2, which keeps 0xFFFF.
  sixteen[0] = sixteen[2] = 0x7F;
  // After the run byte 0xC0 the first colour can't be mistaken for an element, so its top bit may
  // be set. Index 3 picks it for all pixels.
  const Bytes four{0xC0, 0xFF, 0xFF, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF};
  for (const int scale : {1, 2}) {
    Canvas canvas(pixels::k555, 4, 4, scale);
    canvas.Draw(four, 1);
    EXPECT_EQ(canvas.Pixel(0, 0), (Bytes{0xFF, 0xFF}));
    canvas.Draw(sixteen, 1);
    EXPECT_EQ(canvas.Pixel(2 * scale, 0), (scale == 1 ? Bytes{0xFF, 0xFF} : Bytes{0x7F, 0xFF}));
  }
}

TEST(RpzaDecoder, ReadsDamagedRowsAsPlayersDo) {
  struct Case {
    Bytes data;
    std::string picture;  // three blocks a row: 'w'hite, 'b'lack, '.' untouched
  };
  // In the first case one block is left when a skip of two arrives: that block stays untouched and
  // both skips count in the next row, so black lands in block 5, not 4. In the second case a run
  // of two colours meets the same gap and is lost, and the next run starts the second row. In the
  // last case the cut element draws nothing, yet its bytes count as used.
  for (const Case& c : {
           Case{{0xA1, 0x7F, 0xFF, 0x81, 0xA0, 0, 0}, "ww...b"},        // skips in the next row
           Case{{0xA1, 0x7F, 0xFF, 0xA1, 0, 0, 0xA2, 0, 0}, "ww.bbb"},  // is dropped
           Case{{0xE0, 1, 2, 3, 0xA1, 0x7F, 0xFF, 0xA2, 0, 0}, "ww.bbb"},
           Case{{0xA0, 0x7F, 0xFF, 0xA1, 0}, "w....."},  // ends inside an element
       }) {
    Canvas canvas(pixels::k555, 12, 8);
    EXPECT_EQ(canvas.Draw(c.data, 3), c.data.size());
    std::string picture;
    for (int block = 0; block < 6; ++block) {
      // The top left pixel stands for its block. White begins with 0x7F and black with 0; the
      // fill, 0x55, is neither.
      const Bytes pixel = canvas.Pixel(block % 3 * 4, block / 3 * 4);
      picture += pixel[0] == 0x7F ? 'w' : pixel[0] == 0 ? 'b' : '.';
    }
    EXPECT_EQ(picture, c.picture);
  }
}

TEST(RpzaDecoder, DrawsAPartOfThePictureAndBandsAsItDrawsTheWhole) {
  std::mt19937 random(2);
  const Bytes data = RandomData(random, 5, 4);
  for (const FourCC format : kFormats)
    for (const int scale : {1, 2}) {
      // The part ends inside blocks, at 14 of 20 columns and 15 of 16 rows. It is still drawn with
      // 5 blocks across, because the elements of blocks to the right must be read to reach the
      // next row.
      Canvas whole(format, 20, 16, scale), part(format, 14, 15, scale),
          bands(format, 20, 16, scale);
      whole.Draw(data, 5);
      part.Draw(data, 5);
      // Dithering follows the address, which a narrower picture changes.
      if (format != pixels::kIndexed) {
        for (int y = 0; y < 15 * scale; ++y)
          for (int x = 0; x < 14 * scale; ++x)
            ASSERT_EQ(part.Pixel(x, y), whole.Pixel(x, y)) << format << " at " << x << ", " << y;
      }

      std::size_t used = 0;
      // Each band is one block row and starts at the byte where the one before stopped. Bands
      // begin at the same offsets as in the whole canvas and share its rowBytes, so dithering
      // agrees and kIndexed can be compared too.
      for (int row = 0; row < 4; ++row)
        used += FindDecoder(format, scale == 2)(std::span(data).subspan(used), 5,
                                                {&bands.bytes[row * 4 * scale * bands.rowBytes],
                                                 bands.rowBytes, 20, 4, TestColourLookup()});
      EXPECT_EQ(used, data.size());
      EXPECT_TRUE(std::ranges::equal(bands.bytes, whole.bytes)) << format;
    }
}

TEST(RpzaDecoder, StaysInsideItsBuffersWhateverTheDataHolds) {
  std::mt19937 random(3);
  for (int round = 0; round < 2000; ++round) {
    const int width = static_cast<int>(random() % 40) + 1,
              height = static_cast<int>(random() % 9) + 1;
    Bytes data = RandomData(random, WholeBlocks(width), WholeBlocks(height));
    for (int flips = static_cast<int>(random() % 4); flips > 0; --flips)
      data[random() % data.size()] ^= 1 << random() % 8;
    // The cut may leave anything from no bytes to all of them. The copy holds just the bytes that
    // may be read, so that a memory checker can notice a read past them.
    const Bytes cut(data.begin(), data.begin() + static_cast<int>(random() % (data.size() + 1)));
    Canvas canvas(kFormats[random() % std::size(kFormats)], width, height, round % 2 + 1);
    ASSERT_LE(canvas.Draw(cut, WholeBlocks(width)), cut.size());
  }
}

}  // namespace
}  // namespace rpza
