/*
 * Tests regions and fonts directly, and drawing through the host's calls. The Drawing fixture
 * makes a white offscreen the current port, and Rows turns its pixels into text, so that an
 * expected picture can be read in the test. Most numbers follow from RectAt, which takes left,
 * top, width and height.
 */
#include <random>
#include <set>

#include "host/length_prefixed.h"
#include "host/offscreens.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/text.h"
#include "standin/host_testing.h"

namespace {

TEST(Region, AgreesWithAGridOfPixels) {
  constexpr i16 kSide = 12;
  std::minstd_rand random;
  const auto next = [&](int limit) { return static_cast<i32>(random() % limit); };
  Region region;
  bool grid[kSide][kSide] = {};
  // The region is never reset, so each round works on what the earlier ones left. Widths and
  // heights go from 0 to 8, which brings in empty rectangles.
  for (int round = 0; round < 300; ++round) {
    const Rect rect =
        Intersection(RectAt(next(kSide), next(kSide), next(9), next(9)), RectOfSize(kSide, kSide));
    const int operation = next(3);
    operation == 0 ? region.Add(rect) : operation == 1 ? region.Remove(rect) : region.Toggle(rect);
    for (i16 v = 0; v < kSide; ++v)
      for (i16 h = 0; h < kSide; ++h) {
        const auto holds = [&](const Rect& part) { return IsInside({v, h}, part); };
        if (holds(rect)) grid[v][h] = operation == 0 || (operation == 2 && !grid[v][h]);
        // The count must be 1 for a pixel inside and 0 outside, so parts that overlap fail as
        // well.
        ASSERT_EQ(std::ranges::count_if(region.Parts(), holds), grid[v][h]) << round;
      }
  }
}

TEST(Font, BreaksLinesAtReturnsThenBehindWordsThenInsideThem) {
  using Lines = std::vector<std::string_view>;
  const Font font;
  const i32 width = font.Width("00 00");
  // A space at a break is dropped, two returns make an empty line, and a return at the end adds
  // none.
  EXPECT_EQ(font.Lines("11 22 33\r\r44\r", width), (Lines{"11 22", "33", "", "44"}));
  EXPECT_EQ(font.Lines("1234567", width), (Lines{"1234", "567"}));
  // Each line takes at least one character, even when none fits the width.
  EXPECT_EQ(font.Lines("12", 0), (Lines{"1", "2"}));

  const Rect twoLines = RectOfSize(width, 2 * font.LineHeight());
  EXPECT_TRUE((TextBlock{"11 22 33", twoLines, font}.Fits()));
  EXPECT_FALSE((TextBlock{"111 222 333", twoLines, font}.Fits()));
  // The text would break into two lines, "1234" and "567", but a word that has to be broken does
  // not count as fitting.
  EXPECT_FALSE((TextBlock{"1234567", twoLines, font}.Fits()));
}

TEST(Font, HasACharacterOfItsOwnForEachPrintableOne) {
  for (const i16 size : {9, 12}) {
    std::set<std::string> shapes;
    for (int character = ' '; character <= 127; ++character) {
      const std::vector<Rect> ink = Font(size).Ink(std::string(1, char(character)), 0, 0);
      shapes.emplace(reinterpret_cast<const char*>(ink.data()), ink.size() * sizeof(Rect));
    }
    // From the space to 127 there are 96 characters. The space has no ink and gives the one empty
    // shape.
    EXPECT_EQ(shapes.size(), 96u) << size;
  }
  EXPECT_EQ(Font(24).Width("10:00"), 2 * Font(12).Width("10:00"));
  // 20 is more than twice 9, yet its lines are just twice as high.
  EXPECT_EQ(Font(20).LineHeight(), 2 * Font(9).LineHeight());
}

// A white offscreen as the current port.
class Drawing : public HostTest {
 protected:
  static constexpr RGBColour kBlack{};

  void TearDown() override {
    HostRegionRelease(region_);
    HostOffscreenRelease(world_);
    HostTest::TearDown();
  }

  void Begin(i32 width, i32 height, u32 format = 32) {
    // Begin can be called again within a test: the old offscreen goes, while the region is kept
    // and used again.
    HostOffscreenRelease(world_);
    bounds_ = RectOfSize(width, height);
    ASSERT_EQ(HostOffscreenNewForFormat(&world_, format, &bounds_, nullptr, nullptr, 0), kSuccess);
    HostPortSetCurrent(world_);
    HostRectErase(&bounds_);
    if (!region_) region_ = HostRegionNew();
  }

  // The rows with a space between them: '.' white, '#' black, '+' gray.
  std::string Rows() const {
    // Copying into 32 bits first lets one reader serve all formats.
    PixelStore copy(32, WidthOf(bounds_), HeightOf(bounds_));
    CopyPixels(MapOf(world_), bounds_, copy.Map(), bounds_);
    std::string rows;
    for (i32 y = 0; y < bounds_.bottom; ++y) {
      if (y > 0) rows += ' ';
      for (i32 x = 0; x < bounds_.right; ++x) {
        // Green is byte 2, after alpha and red. The margins of 15 levels allow for rounding in
        // other formats.
        const u8 green = PixelAt(copy.Map(), x, y)[2];
        rows += green > 240 ? '.' : green < 15 ? '#' : '+';
      }
    }
    return rows;
  }

  Rect bounds_{};
  Offscreen world_ = nullptr;
  RegionHandle region_ = nullptr;
};

TEST_F(Drawing, AFrameStopsWhereTheClipHasAHoleUntilTheStateIsRestored) {
  for (const u32 format : {32u, 16u, FourCC{'BGRA'}}) {
    Begin(5, 3, format);
    DrawState state;
    HostDrawStateSave(&state);
    const Rect title = RectAt(1, 0, 2, 2);
    HostRegionOfRect(region_, &title);
    // The hole covers columns 1 and 2 of the upper two rows. It cuts the top line to "#..##", and
    // the result goes into a handle that is also an operand.
    HostRegionSubtract(HostPortGetVisible(world_), region_, region_);
    EXPECT_FALSE(HostRectInRegion(&title, region_));
    EXPECT_TRUE(HostRectInRegion(&bounds_, region_));
    HostClipToRegion(region_);
    HostRectFrame(&bounds_);
    EXPECT_EQ(Rows(), "#..## #...# #####");
    HostDrawStateRestore(&state);
    HostRectFrame(&bounds_);
    EXPECT_EQ(Rows(), "##### #...# #####");
  }
}

TEST_F(Drawing, TwoRecordedOutlinesGiveWhatLiesBetweenThem) {
  Begin(5, 3);
  const Rect inner = RectAt(2, 1, 3, 2);
  HostRegionRecordBegin();
  HostRectFrame(&bounds_);
  HostRectFrame(&inner);
  HostRegionRecordEnd(region_);
  // Frames drawn between the two calls leave no pixels, as they go into the outlines.
  EXPECT_EQ(Rows(), "..... ..... .....");
  // Erasing paints in the back colour, so black makes the region visible.
  HostColourSetBack(&kBlack);
  HostRegionErase(region_);
  EXPECT_EQ(Rows(), "##### ##... ##...");
}

TEST_F(Drawing, ACopyKeepsToMaskAndClip) {
  Begin(5, 2);
  PixelStore black(32, 1, 1);
  PixMap* source = &black.Map();
  const Rect mask = RectAt(0, 0, 3, 1), clip = RectAt(1, 0, 4, 2);
  HostRegionOfRect(region_, &mask);
  HostClipToRect(&clip);
  // One pixel is stretched over all 5 by 2. The mask leaves columns 0 to 2 of row 0 and the clip
  // columns 1 to 4, so columns 1 and 2 remain.
  HostPixelsCopy(&source, HostOffscreenPixmap(world_), &source->bounds, &bounds_, 0, region_);
  EXPECT_EQ(Rows(), ".##.. .....");
}

TEST_F(Drawing, AFrameInAPictureGrowsWithIt) {
  Begin(6, 4);
  const Rect frame = RectOfSize(3, 2), framed = RectOfSize(2, 2);
  const PictureHandle picture = HostPictureRecordBegin(&frame);
  HostRectFrame(&framed);
  HostPictureRecordEnd();
  // Doubling makes the frame of 2 by 2 one of 4 by 4, but its line stays one pixel thick.
  HostPictureDraw(picture, &bounds_);
  HostPictureRelease(picture);
  EXPECT_EQ(Rows(), "####.. #..#.. #..#.. ####..");
}

TEST_F(Drawing, TextIsPlacedAndColouredAsThePortSays) {
  constexpr std::size_t kRow = 10, kBarRow = 2;  // the bar of a small 'T' in a line of 11
  const auto bar = [&](i16 mode, i16 justification) {
    Begin(9, 11);
    const Rect corner = RectAt(8, kBarRow, 1, 1);
    HostRectFrame(&corner);
    HostTextSetSize(9);
    HostTextSetMode(mode);
    HostTextDrawInBox("T", 1, &bounds_, justification);
    return Rows().substr(kBarRow * kRow, 9);
  };
  // The 'T' takes 6 columns, 5 of ink and a gap. Centred in 9 it starts at (9 - 6) / 2 = 1, and at
  // the right at 3. The black corner shows the mode: copying wipes it out, the others leave it.
  EXPECT_EQ(bar(kTextNormal, kJustifyLeft), "#####...#");
  EXPECT_EQ(bar(kTextCopy, kJustifyCentre), ".#####...");
  EXPECT_EQ(bar(kTextDimmed, kJustifyRight), "...+++++#");

  const u8 text[] = {1, 'T'};
  Begin(12, 1);
  HostTextSetFont(kSmallDialogFont);
  // The bar of the 'T' lies 7 rows above the pen, in the single row there is. The second 'T'
  // starts at 6, because drawing moves the pen on.
  HostPenMoveTo(0, 7);
  HostTextDrawString(text);
  HostTextDrawString(text);
  EXPECT_EQ(Rows(), "#####.#####.");
  EXPECT_EQ(HostTextStringWidth(text), 6);
}

}  // namespace
