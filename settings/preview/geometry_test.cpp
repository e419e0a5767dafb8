/*
 * Checks the preview's arithmetic with worked numbers: the list of levels, the level to begin
 * with, and a layout that is panned to its edge. No image or dialog is needed.
 */
#include "settings/preview/geometry.h"

#include <gtest/gtest.h>

using namespace settings::preview;

namespace {

using Sizes = std::vector<Size>;
constexpr Size kDisplay{198, 148};

TEST(PreviewGeometry, HalvesTheImageUntilItFits) {
  // Widths 430 and 436 lie on either side of the limit for dropping a level: their halves are 17
  // and 20 too large, and only the first goes. The image one pixel high must not shrink to
  // nothing.
  const std::tuple<Size, Size, Sizes> cases[] = {
      {{1600, 1200}, {200, 150}, {{1600, 1200}, {800, 600}, {400, 300}, {200, 150}}},
      {{720, 576}, kDisplay, {{720, 576}, {360, 288}, {185, 148}}},
      {{430, 330}, kDisplay, {{430, 330}, {192, 148}}},
      {{436, 330}, kDisplay, {{436, 330}, {218, 165}, {195, 148}}},
      {{198, 10}, kDisplay, {{198, 10}}},
      {{700, 1}, kDisplay, {{700, 1}, {350, 1}, {198, 1}}},
  };
  for (const auto& [image, display, levels] : cases)
    EXPECT_EQ(Levels(image, display, KeepHalving::kIfItFills), levels) << image.width;

  // Halving ends at 49 x 100, which fills no side, so the image is fitted instead. The next line
  // keeps that halving because the image itself is 198 wide.
  EXPECT_EQ(Levels({198, 400}, kDisplay, KeepHalving::kIfItFills).back(), (Size{73, 148}));
  EXPECT_EQ(Levels({198, 400}, kDisplay, KeepHalving::kIfImageFills).back(), (Size{49, 100}));
  EXPECT_EQ(Levels({65535, 65535}, {20, 20}, KeepHalving::kIfItFills).size(), 10u);
}

TEST(PreviewGeometry, BeginsWithAtMostFourWidthsUnlessTheClientSaysOtherwise) {
  const Sizes levels = Levels({1600, 1200}, {200, 150}, KeepHalving::kIfItFills);
  // With both flags set, the fitted level wins.
  for (const auto& [flags, level] : {std::pair<u16, std::size_t>{0, 1}, {1, 0}, {2, 3}, {3, 3}})
    EXPECT_EQ(FirstLevel(levels, {200, 150}, flags), level);
}

TEST(PreviewGeometry, PansAsFarAsTheImageGoesAndLetsTheBufferFollow) {
  constexpr Size level{1600, 100};
  constexpr Rect display = RectAt(10, 20, 200, 150);
  Layout layout(level, LargestBuffer(level, SizeOf(display)), display, {800, 0});
  // The display shows 700 to 900 of the level and the buffer holds 500 to 1100, so the buffer
  // starts 200 left of the display's edge at 10.
  EXPECT_TRUE(SameRect(layout.Destination(), RectAt(-190, 45, 600, 100)));
  EXPECT_TRUE(SameRect(layout.ImageInBuffer(), RectAt(-500, 0, 1600, 100)));
  EXPECT_EQ(layout.SpotAt({45, 110}), (Spot{800, 0}));

  EXPECT_EQ(layout.Pan({200, 30}), (Spot{200, 0}));
  // The display now shows 500 to 700, just at the buffer's edge.
  EXPECT_FALSE(layout.HasLeftBuffer());
  EXPECT_EQ(layout.Pan({999, 0}), (Spot{500, 0}));
  EXPECT_TRUE(layout.HasLeftBuffer());
  layout.CentreBuffer();
  EXPECT_TRUE(SameRect(layout.Destination(), RectAt(10, 45, 600, 100)));
  EXPECT_EQ(layout.ImageInBuffer().left, 0);
}

}  // namespace
