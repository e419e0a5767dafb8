/*
 * Checks the calls around the settings dialog: placing rectangles and dialogs, finding the best
 * screen, keeping a test image and adding compressors to the client's list. Apart from the
 * centring test, which calls the placement routine directly, the tests go through the component's
 * calls on the fixture's instance.
 */
#include <cstring>

#include "dialogs/dialog_placement.h"
#include "settings/settings_testing.h"

using DialogSupport = SettingsTest;

// Comparing bytes holds only as long as Rect has no padding.
bool operator==(const Rect& a, const Rect& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// The rectangle is 60 high and 100 wide, so 480 - 60 = 420 is free vertically and a third is 140;
// horizontally half of 640 - 100 gives 270.
TEST(DialogPlacement, LeavesAThirdOfTheFreeHeightAbove) {
  Rect rect{5, 7, 65, 107};
  CentreRectAlertStyle(&rect, {0, 0, 480, 640});
  EXPECT_EQ(rect, (Rect{140, 270, 200, 370}));
}

TEST_F(DialogSupport, PositionsRectangles) {
  Rect rect{0, 0, 60, 100};
  // A Point holds v before h, so this is top 20, left 10.
  Point where{20, 10};
  EXPECT_EQ(CallStdCompressionPositionRect(settings_, &rect, &where), 0);
  EXPECT_EQ(rect, (Rect{20, 10, 80, 110}));
  EXPECT_EQ(CallStdCompressionPositionRect(settings_, &rect, nullptr), kBadParameter);
  EXPECT_EQ(CallStdCompressionPositionDialog(settings_, 12345, &where), -1);
  EXPECT_EQ(CallStdCompressionPositionDialog(settings_, -19070, &where), 0) << "the library's own";

  Rect screen{};
  EXPECT_EQ(CallStdCompressionBestScreenRect(settings_, &screen), 0);
  for (const i16 centred : {-1, -2}) {
    where = {centred, centred};
    EXPECT_EQ(CallStdCompressionPositionRect(settings_, &rect, &where), 0);
    // Moving keeps the width of 100, so the left edge is the middle of the screen less 50: 270 on
    // a screen from 0 to 640.
    EXPECT_EQ(where.h, (screen.left + screen.right - 100) / 2);
  }
}

// The frame of the test image is what an offscreen gets without a size of its own.
TEST_F(DialogSupport, KeepsATestImageUntilTheNextOne) {
  Set('sptl', settings::SptlRecord{'jpeg', 0, 40, 512});
  // Gives 0 when no offscreen could be made, which here means that there is no test image to take
  // a frame from.
  const auto offscreenDepth = [this] {
    Offscreen world = nullptr;
    CallStdCompressionNewOffscreen(settings_, &world, nullptr, 0);
    const i16 depth = world ? (*HostOffscreenPixmap(world))->pixelSize : 0;
    HostOffscreenRelease(world);
    return depth;
  };
  // Left and right are both 3, so it is 6 high but has no width.
  constexpr Rect nothing{3, 3, 9, 3};
  const PixMapHandle pixels = NewPixels(32);
  const OwnedHandle picture = Draw({pixels}), noPicture = NewHandle(std::vector<u8>(9));
  EXPECT_EQ(offscreenDepth(), 0);
  EXPECT_EQ(CallStdCompressionSetTestImagePixMap(settings_, pixels, nullptr, 0), 0);
  EXPECT_EQ(offscreenDepth(), 8);
  // An empty rectangle is no error, yet it leaves no image, not even the former one.
  EXPECT_EQ(CallStdCompressionSetTestImagePicture(settings_, picture.Get(), &nothing, 0), 0);
  EXPECT_EQ(offscreenDepth(), 0);
  EXPECT_EQ(CallStdCompressionSetTestImagePicture(settings_, picture.Get(), nullptr, 0), 0);
  EXPECT_EQ(offscreenDepth(), 8);
  // A picture that is refused also removes the image set before it.
  EXPECT_EQ(CallStdCompressionSetTestImagePicture(settings_, noPicture.Get(), nullptr, 0), -1);
  EXPECT_EQ(offscreenDepth(), 0);
}

TEST_F(DialogSupport, ClientCompressorsNeedAName) {
  const u8 empty[] = {0}, name[] = {1, 'x'};
  const auto add = [this](PString first, PString second) {
    return CallStdCompressionAddListEntry(settings_, 0, 'abcd', first, second, 0, 0);
  };
  EXPECT_EQ(add(name, nullptr), 0);
  EXPECT_EQ(add(empty, name), 0);
  EXPECT_EQ(add(empty, nullptr), kBadParameter);
  // Clearing comes before the check of the names, so both may be null here.
  EXPECT_EQ(CallStdCompressionAddListEntry(settings_, 0, 0, nullptr, nullptr, 0, 0), 0);
}
