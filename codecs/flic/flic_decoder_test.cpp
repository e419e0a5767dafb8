/*
 * Draws FLIC frames into pictures in memory and checks the pixels against Pillow's, against values
 * written out by hand and, for damaged data, against how far the drawing gets. Frames are built
 * with FrameBytes, handed to a Canvas, and read back from its bytes. A canvas keeps its pixels and
 * its standing picture between draws, so the order of draws matters wherever a frame changes just
 * a part of the one before.
 */
#include "codecs/flic/flic_decoder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <string>

#include "codecs/flic/flic_frame_testing.h"
#include "codecs/pixels/colour_lookup_testing.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

constexpr FourCC kFormats[] = {pixels::kIndexed,   pixels::k555, pixels::kLittle555,
                               pixels::kLittle565, pixels::kRgb, pixels::kBgr,
                               pixels::kArgb,      pixels::kBgra};

// A gray palette: what is drawn shows the index.
Palette Grays() {
  Palette palette;
  for (int i = 0; i < 256; ++i) {
    const auto level = static_cast<u8>(i);
    palette[static_cast<std::size_t>(i)] = {255, level, level, level};
  }
  return palette;
}

// A picture in memory that is exactly as large as the decoder was told.
struct Canvas {
  // Members are initialised in the order of their declaration below, so rowBytes must stay behind
  // format and width, and bytes behind rowBytes and height. The fill of 0x55 marks what no draw
  // has touched, and the tests read it that way.
  Canvas(FourCC pixelFormat, int w, int h)
      : format(pixelFormat),
        width(w),
        height(h),
        rowBytes(w * pixels::BytesPerPixel(format)),
        bytes(static_cast<std::size_t>(rowBytes * h), 0x55) {}

  // Leaves the canvas as it is when ReadFrame refuses the data. The frame holds spans into data,
  // which therefore has to live until DrawFrame is done.
  void Draw(std::span<const u8> data, const Palette& palette) {
    Frame frame;
    if (ReadFrame(data, frame) == kSuccess)
      DrawFrame(frame, format, MakePixelTable(palette, format, TestColourLookup()),
                {bytes.data(), rowBytes, width, height}, standing);
  }

  StandingPicture standing;
  FourCC format;
  int width, height, rowBytes;
  Bytes bytes;
};

// The indices that a 32-bit picture shows.
Bytes Indices(const Canvas& canvas) {
  Bytes indices;
  // Byte 0 of a kArgb pixel is its alpha, so this starts at byte 1, the red level, which Grays
  // makes equal to the index.
  for (std::size_t i = 1; i < canvas.bytes.size(); i += 4) indices.push_back(canvas.bytes[i]);
  return indices;
}

Bytes Join(const std::vector<Bytes>& parts) {
  Bytes joined;
  for (const Bytes& part : parts) joined.insert(joined.end(), part.begin(), part.end());
  return joined;
}

// One frame of every kind, each drawn over the one before.
std::vector<Bytes> Animation() {
  constexpr int kWidth = 7, kHeight = 4;
  // Each row is a number of packets, then the packets: a positive count repeats one index, a
  // negative one copies that many. The first row is 7 three times, then 0xFC = -4 for the four
  // indices 9, 8, 7, 6, which makes 7 pixels.
  const Bytes rows = Join({{2, 3, 7, 0xFC, 9, 8, 7, 6},
                           {1, 7, 1},
                           {3, 1, 5, 0xFF, 6, 5, 7},
                           {1, 0xF9, 1, 2, 3, 4, 5, 6, 7}});
  // Here the signs mean the opposite. Two packets: skip 1 and copy 40, 41; skip 1 and repeat 42
  // three times, as 0xFD is -3. That is 1 + 2 + 1 + 3 = 7 pixels. The closing 0 is a second row
  // without packets, which stays.
  const Bytes twoPacketsThenNone = {2, 1, 2, 40, 41, 1, 0xFD, 42, 0};
  // 0xFFFE is -2 and skips two rows; 0x8005 sets the row's last pixel to 5; then come two packets.
  // Their counts are in words of two pixels, so they reach over 1 + 2 + 1 + 2 = 6 pixels and leave
  // the seventh to the 5.
  const Bytes skipLastPixelAndTwoPackets =
      Join({{0xFE, 0xFF, 5, 0x80, 2, 0}, {1, 1, 50, 51}, {1, 0xFF, 52, 53}});
  const Bytes lastPixelOnly = {6, 0x80, 0, 0};
  Bytes literal;
  for (int i = 0; i < kWidth * kHeight; ++i) literal.push_back(static_cast<u8>(i * 9));
  // The byte run comes first because it sets every pixel, which gives the two deltas something to
  // leave standing. The frame without chunks must repeat the literal picture.
  return {
      FrameBytes({{kByteRun, rows}}),
      FrameBytes({{kByteDelta, Join({{1, 0, 2, 0}, twoPacketsThenNone})}}),
      FrameBytes({{kWordDelta, Join({{2, 0}, skipLastPixelAndTwoPackets, lastPixelOnly})}}),
      FrameBytes({{kLiteral, literal}}),
      FrameBytes({}),
      FrameBytes({{kBlack, Bytes(4)}}),  // Pillow wants a chunk of 10 bytes
  };
}

// What Pillow makes of an animation: the indices of all its frames.
Bytes DrawWithPillow(const std::vector<Bytes>& frames, int width, int height) {
  // The header takes 128 bytes, and the same number is stored at 80 as the place where the first
  // frame begins.
  Bytes file(128);
  StoreLittle<u16>(&file[4], 0xAF12);
  StoreLittle(&file[6], static_cast<u16>(frames.size()));
  StoreLittle(&file[8], static_cast<u16>(width));
  StoreLittle(&file[10], static_cast<u16>(height));
  StoreLittle<u16>(&file[12], 8);
  StoreLittle<u16>(&file[14], 3);
  StoreLittle<u32>(&file[80], 128);
  file = Join({file, Join(frames)});
  // The size counts the whole file, so it can be stored only after the frames are joined on.
  StoreLittle(&file[0], static_cast<u32>(file.size()));

  const TemporaryFolder folder;
  // The stream is a temporary that is closed at the end of this statement, so the file is complete
  // before Python opens it.
  std::ofstream(folder / "a.flc", std::ios::binary)
      .write(reinterpret_cast<const char*>(file.data()), std::ssize(file));
  const auto [code, indices] = RunCommand(
      "/usr/bin/python3 -c 'import sys; from PIL import Image, ImageSequence\n"
      "for frame in ImageSequence.Iterator(Image.open(sys.argv[1])):\n"
      "  sys.stdout.buffer.write(frame.tobytes())' " +
      Quote(folder / "a.flc"));
  EXPECT_EQ(code, 0) << "this test needs the package python3-pil";
  return {indices.begin(), indices.end()};
}

TEST(FlicDecoder, DrawsEveryKindOfFrameAsPillowDoes) {
  const std::vector<Bytes> frames = Animation();
  // One canvas serves the whole animation, since the deltas need the pixels of the frames before
  // them.
  Canvas canvas(pixels::kArgb, 7, 4);
  Bytes drawn;
  for (const Bytes& frame : frames) {
    canvas.Draw(frame, Grays());
    const Bytes indices = Indices(canvas);
    drawn.insert(drawn.end(), indices.begin(), indices.end());
  }
  EXPECT_EQ(drawn, DrawWithPillow(frames, 7, 4));
}

TEST(FlicDecoder, DrawsARowOfMorePacketsThanASignedByteCounts) {
  constexpr int kPackets = 160;
  // The delta begins at row 0 and has two rows. As a signed byte 160 would be -96. Each packet
  // skips one pixel and draws one, so 160 of them fill the 320 pixels of the first row, and the 9
  // lands at index 320.
  Bytes delta{0, 0, 2, 0, kPackets};
  for (int packet = 0; packet < kPackets; ++packet) delta.insert(delta.end(), {1, 1, 7});
  delta.insert(delta.end(), {1, 0, 1, 9});
  Canvas canvas(pixels::kArgb, 2 * kPackets, 2);
  canvas.Draw(FrameBytes({{kByteDelta, delta}}), Grays());
  const Bytes indices = Indices(canvas);
  EXPECT_EQ(std::ranges::count(indices, 7), kPackets);
  EXPECT_EQ(indices[2 * kPackets], 9) << "the second row begins behind the first";
}

TEST(FlicDecoder, WritesEveryFormatsPixels) {
  Palette palette{};
  // In 5 bits each, 0x88, 0x44 and 0xCC become 17, 8 and 25, together 0x4519. With 6 bits for
  // green they are 17, 17 and 25, together 0x8A39.
  palette[1] = {255, 0x88, 0x44, 0xCC};
  struct Case {
    FourCC format;
    Bytes pixel, black;
  };
  for (const Case& c : {
           Case{pixels::k555, {0x45, 0x19}, {0, 0}},
           Case{pixels::kLittle555, {0x19, 0x45}, {0, 0}},
           Case{pixels::kLittle565, {0x39, 0x8A}, {0, 0}},
           Case{pixels::kRgb, {0x88, 0x44, 0xCC}, {0, 0, 0}},
           Case{pixels::kBgr, {0xCC, 0x44, 0x88}, {0, 0, 0}},
           Case{pixels::kArgb, {255, 0x88, 0x44, 0xCC}, {255, 0, 0, 0}},
           Case{pixels::kBgra, {0xCC, 0x44, 0x88, 255}, {0, 0, 0, 255}},
       }) {
    Canvas canvas(c.format, 1, 1);
    canvas.Draw(FrameBytes({{kLiteral, {1}}}), palette);
    EXPECT_EQ(canvas.bytes, c.pixel) << c.format;
    // With entry 0 white, a black frame that was drawn by looking up index 0 would show.
    palette[0] = {255, 255, 255, 255};
    canvas.Draw(FrameBytes({{kBlack, {}}}), palette);
    EXPECT_EQ(canvas.bytes, c.black) << c.format;
  }
}

TEST(FlicDecoder, DithersEachKindOfImageInItsOwnPattern) {
  struct Case {
    int width;
    TestChunk image;
    std::string levels;  // of two rows
  };
  // All indices name the same colour, so the digits show the dithering alone. In a byte run the
  // pattern hangs on the row's right end: 3232 at width 4, but 232 at width 3. In the byte delta
  // three copied pixels alternate as 232, while the repeated ones share a single level, 000.
  for (const Case& c : {
           Case{4, {kLiteral, Bytes(8)}, "23230101"},
           Case{4, {kByteRun, {1, 4, 0, 1, 4, 0}}, "32321010"},
           Case{3, {kByteRun, {1, 3, 0, 1, 3, 0}}, "232010"},
           Case{4, {kByteDelta, {0, 0, 2, 0, 1, 0, 3, 0, 0, 0, 1, 1, 0xFD, 0}}, "232..000"},
           // The second row keeps the levels of the row that its skip began at.
           Case{4, {kWordDelta, {1, 0, 0xFF, 0xFF, 1, 0, 0, 2, 0, 0, 0, 0}}, "....2323"},
           Case{3, {kWordDelta, {2, 0, 0, 0x80, 0, 0, 0, 0x80, 1, 0, 0, 0xFF, 0, 0}}, "..2010"},
           Case{4, {kBlack, {}}, "33333333"},
       }) {
    Canvas canvas(pixels::kIndexed, c.width, 2);
    canvas.Draw(FrameBytes({c.image}), Palette{});
    std::string levels;
    for (const u8 index : canvas.bytes)
      levels += index == 0x55 ? '.' : static_cast<char>('0' + index);
    EXPECT_EQ(levels, c.levels) << c.image.type << ", width " << c.width;
  }
}

TEST(FlicDecoder, StopsAtDamagedDataAndKeepsWhatItDrew) {
  struct Case {
    TestChunk image;
    std::string rows;  // of a picture of 4 x 3: the last index drawn in each, '.' for none
  };
  // Damage ends the drawing even when intact rows follow: a packet that skips 1 and repeats 4
  // leaves the row of 4, and the third row stays empty. A byte delta that starts at row 2 with
  // three rows still draws the one that exists, but a word delta of four rows draws nothing.
  for (const Case& c : {
           Case{{kLiteral, Bytes(11, 1)}, "11."},
           Case{{kByteRun, {1, 4, 1, 1, 0xFB, 1, 2, 3, 4, 5, 1, 4, 6}}, "146"},  // five for four
           Case{{kByteRun, {1, 4, 1, 1, 0xFC, 1, 2}}, "1.."},
           Case{{kByteRun, {2, 0x80, 4, 1, 2, 0, 9, 4, 2}}, "12."},  // packets without pixels
           Case{{kByteDelta, {0, 0, 3, 0, 1, 0, 0xFC, 1, 0x80, 0, 0xFC, 3}}, "13."},
           Case{{kByteDelta, {0, 0, 3, 0, 1, 0, 0xFC, 1, 1, 1, 0xFC, 2, 1, 0, 0xFC, 3}}, "1.."},
           Case{{kByteDelta, {2, 0, 3, 0, 1, 0, 0xFC, 1, 1, 0, 0xFC, 2}}, "..1"},
           Case{{kByteDelta, {4, 0, 1, 0, 1, 0, 0xFC, 1}}, "..."},
           Case{{kWordDelta, {4, 0, 1, 0, 0, 0xFE, 1, 1}}, "..."},
           Case{{kWordDelta, {2, 0, 1, 0, 0, 0xFE, 1, 1, 0xFE, 0xFF, 1, 0, 0, 0xFE, 2, 2}}, "1.."},
           Case{{kWordDelta, {2, 0, 1, 0, 0, 0xFE, 1, 1, 1, 0x40, 0, 0xFE, 2, 2}}, "1.."},
           Case{{kWordDelta, {2, 0, 1, 0, 0, 0xFE, 1, 1, 1, 0, 1, 0xFE, 2, 2}}, "1.."},
       }) {
    Canvas canvas(pixels::kArgb, 4, 3);
    canvas.Draw(FrameBytes({c.image}), Grays());
    const Bytes indices = Indices(canvas);
    std::string rows;
    for (const std::size_t last : {3, 7, 11})
      rows += indices[last] == 0x55 ? '.' : static_cast<char>('0' + indices[last]);
    EXPECT_EQ(rows, c.rows) << c.image.type;
  }

  // Pixels of a smaller picture than this one.
  Canvas canvas(pixels::kArgb, 7, 5);
  // The 12 pixels would fill one row of 7, yet nothing may be drawn.
  canvas.Draw(FrameBytes({{kLiteral, Bytes(12, 1)}}), Grays());
  EXPECT_EQ(canvas.bytes, Bytes(canvas.bytes.size(), 0x55));
}

TEST(FlicDecoder, StaysInsideItsBuffersWhateverTheDataHolds) {
  // The fixed seed makes a failure repeatable. Nothing is compared: a round fails by crashing or
  // by what a sanitizer reports.
  std::mt19937 random(5);
  const std::vector<Bytes> frames = Animation();
  for (int round = 0; round < 20000; ++round) {
    Bytes data = frames[random() % frames.size()];
    for (int flips = static_cast<int>(random() % 8); flips > 0; --flips)
      data[random() % data.size()] ^= 1 << random() % 8;
    // Up to 8 bytes are cut off, fewer than the 16 of the smallest frame. The copy ends where the
    // data ends, so that a read behind it leaves the allocation.
    const Bytes cut(data.begin(), data.end() - static_cast<int>(random() % 3 * random() % 9));
    const int width = static_cast<int>(random() % 9) + 1,
              height = static_cast<int>(random() % 6) + 1;
    Canvas canvas(kFormats[random() % std::size(kFormats)], width, height);
    canvas.Draw(cut, Grays());
  }
}

}  // namespace
}  // namespace flic
