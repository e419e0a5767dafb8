/*
 * Checks the drawing of deep pictures band by band, comparing scaled pixels with a formula, banded
 * and loaded runs with a single whole run, and spared pixels with a marker byte. A run begins the
 * frame once, then places and draws each band in turn. The destination address is set after
 * placing, since it depends on the first row that placing works out. One DeepBand carries the
 * reading position through a frame, while a single scaler is shared by the tests, so that rows it
 * kept from another frame would show up as wrong pixels.
 */
#include "codecs/raw/deep_band.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/frame_feeder_testing.h"
#include "codecs/pixels/format.h"
#include "codecs/raw/deep_converter.h"

namespace raw {
namespace {

// The destination is filled with this before drawing, so comparing all of it also finds writes to
// pixels that should have been spared.
constexpr u8 kUntouched = 0xEE;

std::optional<DeepRowScaler> scaler;  // one for all frames, as a decompressor has it

// A picture of random samples in a buffer that ends with the last row's last pixel.
struct Frame {
  Picture picture;
  std::vector<u8> data;

  // The last row has no padding: 9 x 4 pixels of 'b48r' with a padding of 5 make rows of 59 bytes
  // but 3 * 59 + 54 = 231 bytes of data, so reading a full last row would leave the buffer. The
  // format seeds the generator, hence two frames of equal format and size hold equal bytes.
  Frame(FourCC format, i32 width, i32 height, i32 padding = 0) {
    const i32 pixelRow = width * BytesPerPixel(format);
    picture = {format, width, height, pixelRow + padding};
    data.resize(static_cast<std::size_t>(picture.rowBytes * (height - 1) + pixelRow));
    std::mt19937 random(format);
    for (u8& byte : data) byte = static_cast<u8>(random());
  }

  // The index counts 16-bit samples within the pixel, in the order in which they are stored.
  u32 Sample(i32 row, i32 pixel, int index) const {
    const int count = BytesPerPixel(picture.format) / 2;
    return LoadBig<u16>(&data[row * picture.rowBytes + (pixel * count + index) * 2]);
  }
};

struct Drawing {
  FourCC format;
  i32 width, height;
  bool scaled = false;
  bool dithered = false;
  std::span<const u8> mask{};  // of the whole picture, rows of (width + 7) / 8 bytes
  std::vector<i32> bandStarts{0};
  DataLoader loader{};
};

// The whole destination after all bands.
std::vector<u8> Draw(Frame& frame, const Drawing& drawing) {
  // The destination may be an 8-bit format or a deep one, and each kind has its own size function;
  // the larger answer is used.
  const i32 pixelBytes =
      std::max(pixels::BytesPerPixel(drawing.format), BytesPerPixel(drawing.format));
  const i32 rowBytes = drawing.width * pixelBytes;
  std::vector<u8> result(static_cast<std::size_t>(rowBytes * drawing.height), kUntouched);

  DeepBand band{};
  EXPECT_EQ(BeginDeepFrame(band, frame.picture, frame.data, drawing.loader), kSuccess);
  band.format = drawing.format;
  band.rowBytes = rowBytes;
  band.dithered = drawing.dithered;
  if (!drawing.mask.empty())
    band.mask = {drawing.mask.data(), (drawing.width + 7) / 8, 0, drawing.height};
  for (std::size_t i = 0; i < drawing.bandStarts.size(); ++i) {
    const bool isLast = i + 1 == drawing.bandStarts.size();
    const i32 stop = isLast ? frame.picture.height : drawing.bandStarts[i + 1];
    // The first band starts at row 0, so the rows below it are the whole height, for the later
    // bands too.
    const BandPlace place{drawing.bandStarts[i], stop, drawing.width, drawing.height,
                          drawing.height};
    drawing.scaled ? PlaceScaledDeepBand(band, place) : PlaceDeepBand(band, place);
    // Has to follow the placing, which sets firstRow; for a scaled band that is a destination row,
    // not the picture's line.
    band.base = result.data() + band.firstRow * rowBytes;
    EXPECT_EQ(DrawDeepBand(band, scaler), kSuccess);
  }
  return result;
}

// The bilinear filter as a formula, for one sample of one destination pixel.
u32 Interpolate(const Frame& frame, i64 x, i64 y, int index) {
  // Positions have 16 fraction bits: the upper part picks the left or upper pixel, the lower part
  // weighs its neighbour. At the last column or row the neighbour is the pixel itself. Rounding
  // down happens after the horizontal mix and again after the vertical one, so the order matters
  // for an exact match. The products fit 32 bits, because the two weights add up to 0x10000.
  const auto& [format, width, height, rowBytes] = frame.picture;
  const i32 left = static_cast<i32>(x >> 16), right = std::min(left + 1, width - 1);
  const i32 upper = static_cast<i32>(y >> 16), lower = std::min(upper + 1, height - 1);
  const u32 fx = x & 0xFFFF, fy = y & 0xFFFF;
  const auto mix = [](u32 a, u32 b, u32 f) { return (a * (0x10000 - f) + b * f) >> 16; };
  return mix(mix(frame.Sample(upper, left, index), frame.Sample(upper, right, index), fx),
             mix(frame.Sample(lower, left, index), frame.Sample(lower, right, index), fx), fy);
}

TEST(DeepBand, ScalesByTheBilinearFormula) {
  // Divides twice, and both roundings count. From 7 pixels to 21, (21 << 16) / 6 is 229376 and
  // 2^32 / 229376 gives 18724, so the last pixel reads at 20 * 18724 = 374480, between source
  // pixels 5 and 6. A single source pixel has no distance to cover and gets step 0, which also
  // avoids dividing by zero.
  const auto step = [](i64 source, i64 size) {
    return source == 1 ? 0 : (i64{1} << 32) / ((size << 16) / (source - 1));
  };
  for (const FourCC format : {'b16g', 'b32a', 'b48r', 'b64a'}) {
    const int samples = BytesPerPixel(format) / 2;
    // One column, one row, enlarging and shrinking; the padding of 3 makes the row length odd.
    for (const auto& [width, height] : {std::pair{7, 5}, {1, 5}, {7, 1}, {100, 40}}) {
      Frame frame(format, width, height, 3);
      const i32 toWidth = 21, toHeight = 13;
      const std::vector<u8> drawn =
          Draw(frame, {.format = format, .width = toWidth, .height = toHeight, .scaled = true});
      for (i32 y = 0; y < toHeight; ++y) {
        for (i32 x = 0; x < toWidth; ++x) {
          for (int i = 0; i < samples; ++i) {
            ASSERT_EQ(LoadBig<u16>(&drawn[((y * toWidth + x) * samples + i) * 2]),
                      Interpolate(frame, x * step(width, toWidth), y * step(height, toHeight), i))
                << width << " x " << height << " at " << x << ", " << y;
          }
        }
      }
    }
  }
}

TEST(DeepBand, StepsOfOneScaleNothing) {
  Frame frame('b64a', 70, 9);
  const std::vector<u8> plain = Draw(frame, {.format = 32, .width = 70, .height = 9});
  std::vector<u8> scaled(plain.size());
  DeepBand band{};
  ASSERT_EQ(BeginDeepFrame(band, frame.picture, frame.data, {}), kSuccess);
  PlaceDeepBand(band, {0, 9, 70, 9, 9});
  // Switched on by hand after the plain placing, so the scaler runs with the steps that
  // PlaceDeepBand left in the band.
  band.scaled = true;
  band.format = 32;
  band.base = scaled.data();
  band.rowBytes = 70 * 4;
  ASSERT_EQ(DrawDeepBand(band, scaler), kSuccess);
  EXPECT_EQ(scaled, plain);
}

// Whatever is switched on, a picture in bands is the picture drawn whole, and it reads the same
// from memory as through a loader.
TEST(DeepBand, ManyBandsDrawTheSameAsOne) {
  const i32 width = 100, height = 70;  // past the size of the dither matrix
  // A mask row for 100 pixels takes (100 + 7) / 8 = 13 bytes.
  std::vector<u8> mask(13 * height);
  std::mt19937 random(5);
  for (u8& byte : mask) byte = static_cast<u8>(random());
  for (const FourCC format : {'b16g', 'b32a', 'b48r', 'b64a'}) {
    // The bits switch on scaling (1), dithering (2) and the mask (4). When scaling, 33 x 90
    // becomes 100 x 70, wider and lower at once.
    for (int options = 0; options < 8; ++options) {
      Frame frame(format, options & 1 ? 33 : width, options & 1 ? 90 : height, 6);
      Drawing drawing{.format = format == 'b16g' ? 40u : 32u,
                      .width = width,
                      .height = height,
                      .scaled = (options & 1) != 0,
                      .dithered = (options & 2) != 0};
      if (options & 4) drawing.mask = mask;
      const std::vector<u8> whole = Draw(frame, drawing);
      // These are lines of the picture, not of the destination: single lines, longer runs, and a
      // last band from 69 to the picture's end, which is 70 or, when scaled, 90.
      drawing.bandStarts = {0, 1, 2, 17, 64, 69};
      EXPECT_EQ(Draw(frame, drawing), whole) << format << ' ' << options;
      FrameFeeder feeder{.frame = frame.data};
      drawing.loader = feeder.Loader();
      EXPECT_EQ(Draw(frame, drawing), whole) << format << ' ' << options << " loaded";
    }
  }
}

TEST(DeepBand, AMaskSparesPixelsAndCountsRowsFromItsTop) {
  Frame frame('b48r', 10, 3);
  // Ten pixels take two bytes a row, with the leftmost pixel in the top bit. The bands are one row
  // each, so a mask counted from the band's top would show row 0 of the mask, which is empty,
  // every time.
  const std::vector<u8> mask{0, 0, 0b01000000, 0b01000000, 0, 0};  // row 1: pixels 1 and 9
  const std::vector<u8> all = Draw(frame, {.format = 'RGBA', .width = 10, .height = 3});
  std::vector<u8> expected(all.size(), kUntouched);
  for (const int pixel : {11, 19}) std::copy_n(&all[pixel * 4], 4, &expected[pixel * 4]);
  EXPECT_EQ(
      Draw(frame,
           {.format = 'RGBA', .width = 10, .height = 3, .mask = mask, .bandStarts = {0, 1, 2}}),
      expected);
}

TEST(DeepBand, ReadsNoFurtherThanThePictureGoes) {
  Frame frame('b32a', 5, 4);
  const std::vector<u8> drawn = Draw(frame, {.format = 'b32a', .width = 8, .height = 6});
  for (i32 y = 0; y < 6; ++y) {
    for (i32 x = 0; x < 8; ++x) {
      const bool isInside = x < 5 && y < 4;
      // Compares the first byte of each pixel. Destination rows are 8 pixels long and the
      // picture's are 5, hence the two different indices.
      ASSERT_EQ(drawn[(y * 8 + x) * 4], isInside ? frame.data[(y * 5 + x) * 4] : kUntouched);
    }
  }
}

TEST(DeepBand, DrawsNothingInAPlaceThatIsEmptyOrOutsideThePicture) {
  Frame frame('b48r', 4, 4);
  // In turn: lines above the picture, a negative width, a negative height, and lines below the
  // picture's four.
  for (const BandPlace& place : {BandPlace{-3, 0, 4, 4, 4}, BandPlace{0, 4, -4, 4, 4},
                                 BandPlace{0, 4, 4, -4, -4}, BandPlace{4, 8, 4, 4, 4}}) {
    for (const auto placeBand : {PlaceDeepBand, PlaceScaledDeepBand}) {
      // The base stays null, so that writing even one pixel would crash the test.
      DeepBand band{};
      ASSERT_EQ(BeginDeepFrame(band, frame.picture, frame.data, {}), kSuccess);
      placeBand(band, place);
      band.format = 32;
      band.dithered = true;
      EXPECT_EQ(DrawDeepBand(band, scaler), kSuccess) << "without a destination to write to";
    }
  }
}

TEST(DeepBand, RefusesFramesThatAreShorterThanTheirRows) {
  Frame frame('b48r', 9, 4, 5);
  DeepBand band{};
  EXPECT_EQ(DrawDeepBand(band, scaler), kBadParameter) << "no frame was begun";
  // Tries each length from nothing up to one byte short of the last pixel; the full length,
  // without padding after the last row, is accepted below.
  for (std::size_t size = 0; size < frame.data.size(); ++size) {
    std::vector<u8> cut(frame.data.begin(), frame.data.begin() + size);
    ASSERT_EQ(BeginDeepFrame(band, frame.picture, cut, {}), kDamagedData) << size;
  }
  EXPECT_EQ(BeginDeepFrame(band, frame.picture, frame.data, {}), kSuccess);
  // One byte less than the 54 that nine pixels need.
  frame.picture.rowBytes = 9 * 6 - 1;
  EXPECT_EQ(BeginDeepFrame(band, frame.picture, frame.data, {}), kDamagedData);
  EXPECT_EQ(BeginDeepFrame(band, {'b64a', 0, 0, 8}, frame.data, {}), kDamagedData);
}

TEST(DeepBand, KeepsItsPlaceWhenTheLoaderRefuses) {
  Frame frame('b16g', 8, 6);
  // The loader has three of the six rows, 16 bytes each, so it refuses on the fourth.
  FrameFeeder feeder{.frame = {frame.data.begin(), frame.data.begin() + 3 * 16}};
  DeepBand band{};
  ASSERT_EQ(BeginDeepFrame(band, frame.picture, frame.data, feeder.Loader()), kSuccess);
  PlaceDeepBand(band, {0, 6, 8, 6, 6});
  std::vector<u8> drawn(8 * 6, kUntouched);
  band.format = 40;
  band.base = drawn.data();
  band.rowBytes = 8;
  EXPECT_EQ(DrawDeepBand(band, scaler), -36);
  // Three rows were drawn, yet the position is back at the top, so the same band can be drawn
  // again from its start.
  EXPECT_EQ(band.rows.number, 0);
  for (i32 i = 0; i < 8 * 6; ++i)
    EXPECT_EQ(drawn[i], i < 8 * 3 ? 255 - frame.data[i * 2] : kUntouched) << i;
}

TEST(DeepBand, NoBandRunsBelowAShortDestination) {
  Frame frame(kRgb16, 4, 8);
  for (const auto placeBand : {PlaceDeepBand, PlaceScaledDeepBand}) {
    DeepBand band{};
    ASSERT_EQ(BeginDeepFrame(band, frame.picture, frame.data, {}), kSuccess);
    // The destination has 5 rows from the first band's top, and both bands say so. The second
    // would cover rows 4 to 8 but is cut to row 4 alone.
    for (const i32 start : {0, 4}) placeBand(band, {start, start + 4, 4, 8, 5});
    EXPECT_EQ(band.endRow, 5);
    EXPECT_EQ(BeginDeepFrame(band, frame.picture, {}, {}), kDamagedData);
    EXPECT_EQ(DrawDeepBand(band, scaler), kBadParameter) << "the frame before is forgotten";
  }
}

TEST(DeepBand, FramesThatAreDrawnInTurnsKeepTheirRowsApart) {
  Frame frames[]{{kRgb16, 4, 4}, {kRgb16, 4, 4}};
  // Both frames were filled from the same seed and would be equal; reversing one makes a mix-up
  // visible.
  std::ranges::reverse(frames[1].data);
  std::vector<u8> drawn[2];
  DeepBand bands[2]{};
  for (const int row : {0, 1, 2, 3})
    for (const int i : {0, 1}) {
      DeepBand& band = bands[i];
      drawn[i].resize(9 * 9 * 6);
      if (row == 0) {
        ASSERT_EQ(BeginDeepFrame(band, frames[i].picture, frames[i].data, {}), kSuccess);
      }
      // The bands of the two frames alternate while the scaler is shared, so it can't take over
      // rows it kept from the other frame.
      PlaceScaledDeepBand(band, {row, row + 1, 9, 9, 9});
      band.format = kRgb16;
      band.rowBytes = 9 * 6;
      band.base = &drawn[i][band.firstRow * 9 * 6];
      ASSERT_EQ(DrawDeepBand(band, scaler), kSuccess);
    }
  for (const int i : {0, 1})
    EXPECT_EQ(drawn[i],
              Draw(frames[i], {.format = kRgb16, .width = 9, .height = 9, .scaled = true}));
}

TEST(DeepBand, AKeptScalerShowsNothingOfTheFrameBefore) {
  Frame frame(kRgb16, 4, 2);
  const Drawing larger{.format = kRgb16, .width = 9, .height = 5, .scaled = true};
  Draw(frame, larger);
  // The buffer, picture and sizes are those of the run before, so none of them tells the scaler
  // that the frame is new. Mixing equal samples gives the same sample again, so any byte other
  // than 7 must come from an old row.
  std::ranges::fill(frame.data, 7);
  EXPECT_EQ(Draw(frame, larger), std::vector<u8>(9 * 5 * 6, 7));
}

}  // namespace
}  // namespace raw
