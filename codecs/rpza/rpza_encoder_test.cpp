/*
 * Encodes small pictures at both depths and checks the result in two ways: byte for byte where the
 * smallest elements are known, and through the reference decoder where only the error matters.
 * Source lays a picture out as the encoder expects it, Encode runs the encoder and puts a header
 * before the elements so that the reference decoder accepts the frame, and Data takes the header
 * off again. The remaining tests cover skipping, the error limits, running out of room and the
 * table of quality values.
 */
#include "codecs/rpza/rpza_encoder.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>

#include "codecs/rpza/reference_decoder_testing.h"
#include "codecs/rpza/rpza_bitstream.h"

namespace rpza {
namespace {

using Bytes = std::vector<u8>;
using rpza_reference::Colour;
using rpza_reference::Components;
using rpza_reference::Picture;

// No merging and no blocks of sixteen colours.
constexpr SpatialLimits kFourColoursAtMost{1, 255};

enum Depth { k16 = 2, k32 = 4 };  // as bytes per pixel

// The encoder's measure, written plainly: 8 up counts as 8 and 8 down as 7.
int Magnitude(int difference) { return difference < 0 ? -difference - 1 : difference; }

int Difference(Colour a, Colour b) {
  return Magnitude(a.red - b.red) + Magnitude(a.green - b.green) + Magnitude(a.blue - b.blue);
}

// The picture as the encoder reads it, in a buffer that ends with the last pixel.
struct Source {
  Source(const Picture& picture, Depth depth)
      : width(picture.width), rows(picture.height), depth(depth) {
    for (const Colour& c : picture.pixels) {
      if (depth == k16) {
        // The 16th bit is set here, and alpha is 0x99 below, though neither is part of the colour:
        // the expected bytes are the same for both depths, so the encoder has to ignore them.
        const int word = 0x8000 | c.red >> 3 << 10 | c.green >> 3 << 5 | c.blue >> 3;
        bytes.insert(bytes.end(), {static_cast<u8>(word >> 8), static_cast<u8>(word)});
      } else {
        bytes.insert(bytes.end(), {0x99, static_cast<u8>(c.red), static_cast<u8>(c.green),
                                   static_cast<u8>(c.blue)});
      }
    }
    bytes.shrink_to_fit();
  }

  // Points into bytes, so the Source must outlive the view.
  Pixels View() const { return {bytes.data(), width * depth}; }

  Bytes bytes;
  int width, rows;
  Depth depth;
};

struct Frame {
  Bytes bytes;
  int skipped;
  bool fits;
};

// room is the space for elements alone; the header comes on top of it. A previous picture must
// have the same size and depth as the source.
Frame Encode(const Source& source, SpatialLimits limits, const Source* previous = nullptr,
             i16 changeLimit = 0, std::size_t room = 1 << 20) {
  Frame frame{Bytes(kHeaderBytes + room), 0, false};
  ByteWriter out(std::span(frame.bytes).subspan(kHeaderBytes));
  const Strip strip{source.View(), previous ? previous->View() : Pixels{}, source.width,
                    source.rows};
  frame.skipped =
      (source.depth == k16 ? EncodeBlocks16 : EncodeBlocks32)(strip, limits, changeLimit, out);
  frame.fits = out.Ok();
  frame.bytes.resize(kHeaderBytes + out.Position());
  // The header goes in last because it takes the final size of the frame.
  StoreFrameHeader(std::span(frame.bytes).first<kHeaderBytes>(), frame.bytes.size());
  return frame;
}

Bytes Data(const Frame& frame) { return {frame.bytes.begin() + kHeaderBytes, frame.bytes.end()}; }

// Slopes, noise that grows from left to right, and a flat area.
Picture TestPicture(int width, int height) {
  std::mt19937 random(4);
  Picture picture(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const auto level = [&](int base) {
        // Noise is 0 in the first column and reaches about half the range in the last: at x = 127
        // of 128 it is at most 126.
        const int noise = static_cast<int>(random() % 256) * x / width / 2;
        return std::clamp(base + noise, 0, 255);
      };
      // The braces fix the order in which the three components draw from the generator, so the
      // picture is the same with every compiler.
      picture.pixels[y * width + x] =
          y >= height - 8 ? Colour{80, 160, 240}
                          : Colour{level(x * 2), level(y * 4), level((x + y) % 32 * 4)};
    }
  return picture;
}

TEST(RpzaEncoder, WritesTheSmallestElementsThatHoldAStrip) {
  const Colour white{255, 255, 255}, black{};
  const auto picture = [&](int width, int height, auto colourAt) {
    Picture result(width, height);
    for (int i = 0; i < width * height; ++i) result.pixels[i] = colourAt(i % width, i / width);
    return result;
  };
  const auto onePixel = [&](Colour colour) {
    return picture(4, 4, [=](int x, int y) { return x == 2 && y == 1 ? colour : Colour{}; });
  };
  struct Case {
    Picture picture;
    Bytes data;
  };
  // The second picture has its light half below, so the first eight indices are 0 and the rest 3.
  // 33 blocks split into runs of 32 and 1, and two block rows give two runs. In the last picture
  // the pixel is number 6 and has luma 32 against a mean of 2; its index 3 lands at 3 x 4 = 0x0C.
  for (const Case& c : {
           Case{picture(8, 4, [&](int, int) { return white; }), {0xA1, 0x7F, 0xFF}},
           Case{picture(4, 4, [&](int, int y) { return y < 2 ? black : white; }),
                {0x7F, 0xFF, 0x80, 0, 0, 0, 0xFF, 0xFF}},
           Case{picture(33 * 4, 4, [&](int, int) { return white; }),
                {0xBF, 0x7F, 0xFF, 0xA0, 0x7F, 0xFF}},
           Case{picture(4, 8, [&](int, int) { return white; }),
                {0xA0, 0x7F, 0xFF, 0xA0, 0x7F, 0xFF}},
           // A luma spread below 16 leaves every pixel in the upper group.
           Case{onePixel({0, 0, 8}), {0xA0, 0, 1}},
           Case{onePixel({0, 8, 0}), {0, 0x20, 0x80, 0, 0, 0x0C, 0, 0}},
       })
    for (const Depth depth : {k16, k32})
      EXPECT_EQ(Data(Encode(Source(c.picture, depth), kFourColoursAtMost)), c.data) << depth;
}

TEST(RpzaEncoder, SkipsBlocksThatHardlyChanged) {
  const Picture before = TestPicture(64, 32);
  Picture after = before;
  const auto change = [&](int x, int y, int red) { after.pixels[y * after.width + x].red += red; };
  // Two single pixels change by 8, within the limit of 14, and one by 80. Red is at most 80 + 79
  // at the last place, so it stays below 256.
  change(0, 0, 8);
  change(20, 9, 8);
  change(40, 17, 80);
  for (const Depth depth : {k16, k32}) {
    const Source source(after, depth), previous(before, depth);
    const Frame same = Encode(previous, kFourColoursAtMost, &previous, 14);
    EXPECT_EQ(Data(same), Bytes(8, 0x8F)) << "a run of 16 blocks for each block row";
    EXPECT_EQ(same.skipped, 128);

    const Frame frame = Encode(source, {1, 54}, &previous, 14);
    EXPECT_EQ(frame.skipped, 127);
    // Decoding starts from the earlier picture, because skipped blocks leave what is already
    // there.
    Picture drawn = before;
    ASSERT_EQ(rpza_reference::Decode(frame.bytes, Components::kEightBits, drawn), "");
    EXPECT_GT(drawn.At(40, 17).red, before.At(40, 17).red + 40);
  }
}

// Where the gap between the dark and the light pixels of a block is that of a palette's steps, the
// encoder takes four colours without measuring what they miss.
bool HasLevelsOfAPalette(const Picture& picture, int left, int top) {
  int lumas[16], sum = 0;
  for (int i = 0; i < 16; ++i) {
    const Colour& c = picture.At(left + i % 4, top + i / 4);
    lumas[i] = 2 * c.red + 4 * c.green + c.blue;
    sum += lumas[i];
  }
  std::sort(lumas, lumas + 16);
  // Repeats the split in FindEnds on sorted lumas: light is the first one not below the mean. If
  // it is the very first, no pixel is darker and the encoder writes one colour.
  const int* light = std::lower_bound(lumas, lumas + 16, sum / 16);
  if (light == lumas) return true;
  const int gap = light[0] - light[-1], spread = lumas[15] - lumas[0];
  return gap == spread || gap == spread / 2 || gap == spread / 4 || gap == spread / 2 + spread / 4;
}

TEST(RpzaEncoder, DrawsCloserTheHigherTheQualityAndInsideItsErrorLimit) {
  for (const Depth depth : {k16, k32}) {
    Picture picture = TestPicture(128, 64);
    if (depth == k16)
      for (Colour& c : picture.pixels) c = {c.red & 0xF8, c.green & 0xF8, c.blue & 0xF8};
    int lastTotal = INT_MAX;
    // 602 and 603 lie on either side of the step at which the error limit comes into use.
    for (const u32 quality : {0u, 300u, 602u, 603u, 800u, 1024u}) {
      const SpatialLimits limits = SpatialThresholds(quality);
      const Frame frame = Encode(Source(picture, depth), limits);
      Picture drawn(picture.width, picture.height, {-1, -1, -1});
      ASSERT_EQ(rpza_reference::Decode(frame.bytes, Components::kEightBits, drawn), "") << quality;

      int total = 0, measured = 0;
      for (int block = 0; block < 32 * 16; ++block) {
        const int left = block % 32 * 4, top = block / 32 * 4;
        bool oneColour = true;
        int worst = 0;
        for (int i = 0; i < 16; ++i) {
          const int x = left + i % 4, y = top + i / 4;
          const int difference = Difference(picture.At(x, y), drawn.At(x, y));
          oneColour = oneColour && drawn.At(x, y) == drawn.At(left, top);
          worst = std::max(worst, difference);
          total += difference;
        }
        // The limit binds only blocks that the encoder measured: not those of one colour, nor
        // those accepted by their lumas alone.
        if (limits.errorLimit == 255 || oneColour || HasLevelsOfAPalette(picture, left, top))
          continue;
        ++measured;
        // Colours lose up to 7 in each component when they are packed.
        EXPECT_LE(worst, limits.errorLimit + 3 * 8) << quality;
      }
      // Keeps the check above from passing because nearly all of the 512 blocks were left out.
      EXPECT_TRUE(measured > 200 || limits.errorLimit == 255) << quality;
      // Each quality must do strictly better than the one before, so the list has to stay in
      // rising order.
      EXPECT_LT(total, lastTotal) << quality;
      lastTotal = total;
    }
  }
}

TEST(RpzaEncoder, NeverWritesPastItsBuffer) {
  const Source source(TestPicture(32, 12), k32);
  const std::size_t size = Data(Encode(source, {1, 54})).size();
  // Tries every shorter buffer, so that space runs out at the start of elements and also inside
  // them. Only the exact size may succeed.
  for (std::size_t room = 0; room <= size; ++room)
    EXPECT_EQ(Encode(source, {1, 54}, nullptr, 0, room).fits, room == size) << room;
}

TEST(RpzaQuality, TurnsIntoLimits) {
  struct Case {
    u32 quality;
    int merge, error, change;
  };
  // The pair 602 and 603 shows the switch: 602 - 90 = 512 still gives a merge distance, (0 x 149
  // >> 9) + 1 = 1, while 603 - 90 = 513 gives an error limit, (510 x 105 >> 9) + 23 = 127.
  for (const Case& c : {Case{0, 150, 255, 70}, Case{256, 86, 255, 54}, Case{512, 23, 255, 39},
                        Case{513, 23, 255, 38}, Case{602, 1, 255, 34}, Case{603, 1, 127, 34},
                        Case{768, 1, 98, 26}, Case{1023, 1, 54, 15}, Case{1024, 1, 54, 14}}) {
    const SpatialLimits limits = SpatialThresholds(c.quality);
    EXPECT_EQ(limits.mergeDistance, c.merge) << c.quality;
    EXPECT_EQ(limits.errorLimit, c.error) << c.quality;
    EXPECT_EQ(TemporalThreshold(c.quality), c.change) << c.quality;
  }
}

}  // namespace
}  // namespace rpza
