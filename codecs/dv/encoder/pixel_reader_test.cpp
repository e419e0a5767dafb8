/*
 * Compares the block reader with a slow second computation that forms each sample from single
 * pixels by its definition. For each sampling, format and size a picture of random bytes goes
 * through FetchSegment, and the resulting luma and chroma values must equal what the picture
 * answers for the same places. Two smaller tests cover the bounds check on a source and the colour
 * tables, whose shares of red, green and blue have to add up to known video range values.
 */
#include "codecs/dv/encoder/pixel_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

namespace dv {
namespace {

constexpr SourceFormat kFormats[] = {SourceFormat::kArgb, SourceFormat::k2vuy, SourceFormat::kV408,
                                     SourceFormat::kR408};
constexpr PictureSize kSizes[] = {PictureSize::kFull, PictureSize::kField, PictureSize::kHalf};

// Reads single pixels of a random picture and forms samples by their definition.
class RandomPicture {
 public:
  // Rows are 12 bytes longer than their pixels, so a reader that takes them as packed gets wrong
  // samples from the second line on.
  RandomPicture(SourceFormat format, PictureSize size, const ColourTables& colours)
      : colours_(colours),
        halfWidth_(size == PictureSize::kHalf),
        rowBytes_((halfWidth_ ? 360 : 720) * BytesPerPixel(format) + 12),
        bytes_(rowBytes_ * (size == PictureSize::kFull ? 576 : 288)),
        source_{bytes_, rowBytes_, format, size} {
    // The fixed seed gives the same bytes in each run, so a failure can be repeated.
    std::mt19937 random(7);
    std::ranges::generate(bytes_, [&] { return static_cast<u8>(random()); });
  }

  const Source& AsSource() const { return source_; }

  // Answers luma less 128. The colour tables leave out the black level of 16, so their sum is
  // lowered by 112 instead: white has 219 there and becomes 107, which is 235 - 128.
  int Luma(int x, int y) const {
    const u8* p = Pixel(x, y);
    switch (source_.format) {
      case SourceFormat::kArgb:
        return ((colours_.red[p[1]].luma + colours_.green[p[2]].luma + colours_.blue[p[3]].luma +
                 128) >>
                8) -
               112;
      case SourceFormat::k2vuy:
        return p[(halfWidth_ ? x / 2 : x) % 2 == 0 ? 1 : 3] - 128;
      case SourceFormat::kV408:
        return p[1] - 128;
      case SourceFormat::kR408:
        break;
    }
    // This format also lacks the offset of 16. The cap keeps the result within 127, where 255
    // would give 143.
    return std::min<int>(p[1], 239) - 112;
  }

  // The mean of four pixels.
  int Chroma(bool cr, std::array<std::pair<int, int>, 4> places) const {
    int sum = 0;
    for (const auto& [x, y] : places) {
      const u8* p = Pixel(x, y);
      const auto share = cr ? &ColourTables::Share::cr : &ColourTables::Share::cb;
      if (source_.format == SourceFormat::kArgb)
        sum += colours_.red[p[1]].*share + colours_.green[p[2]].*share + colours_.blue[p[3]].*share;
      else
        sum += p[(source_.format == SourceFormat::kR408 ? 2 : 0) + (cr ? ChromaStep() : 0)];
    }
    // Shares are scaled by 256 and four pixels are added, so one shift by 10 undoes both and
    // rounds only once: 4 x 256 x 112 = 114688 gives 112.
    if (source_.format == SourceFormat::kArgb) return (sum + 512) >> 10;
    return ((sum + 2) >> 2) - 128;
  }

 private:
  int ChromaStep() const { return source_.format == SourceFormat::kR408 ? 1 : 2; }

  // Of '2vuy' the pair that holds the pixel.
  const u8* Pixel(int x, int y) const {
    // At half width a stored pixel stands for two columns: 100 and 101 both read pixel 50. Lines
    // are not converted, callers pass those of the source.
    if (halfWidth_) x /= 2;
    const int at = source_.format == SourceFormat::k2vuy ? x / 2 * 4 : x * 4;
    return &bytes_[y * rowBytes_ + at];
  }

  const ColourTables& colours_;
  // Keep the order from here on: members are initialised as declared, and the later ones are
  // computed from the earlier ones.
  bool halfWidth_;
  std::size_t rowBytes_;
  std::vector<u8> bytes_;
  Source source_;
};

TEST(DvPixelReader, FillsBlocksFromEveryFormatAndSize) {
  const ColourTables colours = BuildColourTables(0x28000);
  // A macroblock at the left edge, one that lies further down and right, and a folded one.
  const std::array<MacroblockPlace, kSegmentBlocks> places411 = {
      {{0, 0, false}, {672, 568, false}, {704, 560, true}, {32, 8, false}, {704, 0, true}}};
  const std::array<MacroblockPlace, kSegmentBlocks> places420 = {
      {{0, 0, false}, {704, 560, false}, {16, 16, false}, {352, 288, false}, {688, 0, false}}};
  for (const Sampling sampling : {Sampling::k411, Sampling::k420})
    for (const SourceFormat format : kFormats)
      for (const PictureSize size : kSizes) {
        const RandomPicture picture(format, size, colours);
        const auto& places = sampling == Sampling::k411 ? places411 : places420;
        SegmentCoding segment{};
        FetchSegment(picture.AsSource(), sampling, colours, places, segment);

        const bool oneField = size != PictureSize::kFull;
        const int lines = oneField ? 4 : 8;
        for (int m = 0; m < kSegmentBlocks; ++m) {
          // Places count lines of the full frame, and a field has half of them: 568 becomes 284,
          // whose four lines end at 287, the last one.
          const int left = places[m].x, top = places[m].y / (oneField ? 2 : 1);
          const bool square = sampling == Sampling::k420 || places[m].folded;
          for (int y = 0; y < lines; ++y)
            for (int x = 0; x < 8; ++x) {
              SCOPED_TRACE(testing::Message()
                           << "sampling " << static_cast<int>(sampling) << " format "
                           << static_cast<int>(format) << " size " << static_cast<int>(size)
                           << " macroblock " << m << " row " << y << " column " << x);
              const auto& blocks = segment.macroblocks[m].blocks;
              for (int b = 0; b < kLumaBlocks; ++b) {
                // Four luma blocks lie side by side or two by two: block 3 is three blocks to the
                // right, or one right and one down.
                const int across = square ? b % 2 : b, down = square ? b / 2 : 0;
                ASSERT_EQ(blocks[b].values[8 * y + x],
                          picture.Luma(left + 8 * across + x, top + lines * down + y));
              }
              std::array<std::pair<int, int>, 4> covered;
              if (sampling == Sampling::k411) {
                // A folded macroblock is only 16 pixels wide, which four chroma samples cover.
                // Columns 4 to 7 therefore continue in its lower half: column 5 starts at left +
                // 4, one block height further down.
                const bool below = places[m].folded && x >= 4;
                for (int i = 0; i < 4; ++i)
                  covered[i] = {left + 4 * (below ? x - 4 : x) + i, top + y + (below ? lines : 0)};
              } else {
                // Lines of the same field.
                const int line = top + (oneField ? 2 * y : y / 2 * 4 + y % 2);
                for (int i = 0; i < 4; ++i)
                  covered[i] = {left + 2 * x + i % 2, line + i / 2 * (oneField ? 1 : 2)};
              }
              ASSERT_EQ(blocks[kCrBlock].values[8 * y + x], picture.Chroma(true, covered));
              ASSERT_EQ(blocks[kCbBlock].values[8 * y + x], picture.Chroma(false, covered));
            }
        }
      }
}

TEST(DvPixelReader, RefusesSourcesThatEndEarly) {
  std::vector<u8> bytes(360 * 4 * 240);
  const auto complete = [&](std::size_t size, std::size_t rowBytes, PictureSize sourceSize) {
    return IsComplete({std::span(bytes).first(size), rowBytes, SourceFormat::kArgb, sourceSize},
                      System::k525x60);
  };
  EXPECT_TRUE(complete(bytes.size(), 360 * 4, PictureSize::kHalf));
  EXPECT_FALSE(complete(bytes.size() - 1, 360 * 4, PictureSize::kHalf));
  EXPECT_FALSE(complete(bytes.size(), 361 * 4, PictureSize::kHalf));
  EXPECT_FALSE(complete(bytes.size(), 720 * 4, PictureSize::kField));
  // Taken as a signed 32-bit number this row length would be -1, and the size computed from it
  // would seem to fit.
  EXPECT_FALSE(complete(bytes.size(), 0xFFFFFFFF, PictureSize::kHalf));
}

TEST(DvColourTables, GiveVideoRangeValues) {
  struct Case {
    Fixed gamma;
    u8 red, green, blue;
    int luma, cb, cr;
  };
  // Greys must have no chroma at either gamma. The middle grey shows that the gamma is applied, as
  // a straight line would give 126 instead of 116.
  for (const Case& c :
       {Case{0x23333, 255, 255, 255, 235, 0, 0}, Case{0x23333, 0, 0, 0, 16, 0, 0},
        Case{0x23333, 255, 0, 0, 81, -38, 112}, Case{0x23333, 0, 0, 255, 41, 112, -18},
        Case{0x28000, 255, 255, 255, 235, 0, 0}, Case{0x28000, 128, 128, 128, 116, 0, 0}}) {
    const ColourTables tables = BuildColourTables(c.gamma);
    const auto sum = [&](auto share) {
      return tables.red[c.red].*share + tables.green[c.green].*share + tables.blue[c.blue].*share;
    };
    EXPECT_EQ(((sum(&ColourTables::Share::luma) + 128) >> 8) + 16, c.luma);
    EXPECT_EQ((sum(&ColourTables::Share::cb) + 128) >> 8, c.cb);
    EXPECT_EQ((sum(&ColourTables::Share::cr) + 128) >> 8, c.cr);
  }
}

}  // namespace
}  // namespace dv
