/*
 * Scripts clicks, keys and waits for the settings dialog and checks the pixels and the cursor that
 * its preview then shows. Use wraps an image in an offscreen and makes it the test image. Map
 * encodes a pixel's place in its colour, and ExpectShown reads places back from the display's
 * middle row, scaled by the size of image_, so Use has to come first.
 */
#include <cmath>

#include "codecs/film_testing.h"
#include "host/owned_offscreen.h"
#include "host/rectangles.h"
#include "settings/stdc/dialog/dialog_run_testing.h"
#include "settings/temporary_file_testing.h"
#include "support/yardstick_testing.h"

namespace {

constexpr i16 kPreview = 14, kOwnSize = 1, kFitted = 2;
constexpr i32 kWidth = 242, kHeight = 182;  // of the display

class StdCPreview : public StdCDialogTest {
 protected:
  void SetUp() override {
    StdCDialogTest::SetUp();
    Allow('jpeg', 'rpza');
    Set('sptl', SptlRecord{'rpza', 0, 16, 1024});
  }
  void TearDown() override {
    world_.Reset();
    StdCDialogTest::TearDown();
  }

  // The offscreen is given a pointer into image_, so the frame moves into the fixture first and
  // stays there while world_ is in use.
  PixMapHandle Use(film::Frame image, i16 flags, const Rect* part = nullptr) {
    image_ = std::move(image);
    const Rect bounds = RectOfSize(image_.width, image_.height);
    HostOffscreenNewFromPixels(world_.Out(), 32, &bounds, nullptr, nullptr, 0, image_.bytes.data(),
                               image_.RowBytes());
    const PixMapHandle pixels = HostOffscreenPixmap(world_.Get());
    CallStdCompressionSetTestImagePixMap(settings_, pixels, part, flags);
    return pixels;
  }

  // Its red tells how far across a pixel lies, its green how far down.
  static film::Frame Map(int width, int height) {
    return film::Paint(width, height, [=](int x, int y) {
      return macroblocks::Rgb{static_cast<u8>(x * 256 / width), static_cast<u8>(y * 256 / height),
                              0};
    });
  }

  static std::vector<u8> Shown(Dialog dialog) {
    const Rect display = Inset(GetDialogItemRect(dialog, kPreview), 1, 1);
    return PixelsOf(dialog, &display);
  }

  // Which pixels of a Map lie at the left and right ends of the display's middle row.
  void ExpectShown(int left, int right, int down,
                   std::source_location where = std::source_location::current()) {
    Look(
        [=, this](Dialog dialog) {
          const std::vector<u8> pixels = Shown(dialog);
          // Four bytes a pixel, with red, green and blue at 1 to 3; 4 * kWidth - 3 is thus the
          // last pixel's red.
          const u8* row = &pixels[4 * kWidth * (kHeight / 2)];
          EXPECT_NEAR(row[1], left * 256 / image_.width, 9);
          EXPECT_NEAR(row[4 * kWidth - 3], right * 256 / image_.width, 9);
          EXPECT_NEAR(row[2], down * 256 / image_.height, 9);
          EXPECT_LT(row[3], 20) << "the window's own colour";
        },
        where);
  }
  static void ExpectBlank() {
    // A Map has no blue, so a high blue in the first pixel means that no image covers it.
    Look([](Dialog dialog) { EXPECT_GT(Shown(dialog)[3], 200); });
  }
  static void ExpectCursor(i16 id) {
    Look([id](Dialog) { EXPECT_EQ(StandInCursor(), id); });
  }

  film::Frame image_;
  OwnedOffscreen world_;
};

TEST_F(StdCPreview, ComesCloserToTheImageWithEachQuality) {
  NeedLinuxFor("libjpeg");
  Use(film::Film(kWidth, kHeight, 0), kOwnSize);
  std::vector<double> errors;
  Do("5=JPEG");
  for (const int quality : {0, 256, 512, 768, 1024}) {
    Do("7=" + std::to_string(quality));
    Look([&](Dialog dialog) {
      const std::vector<u8> shown = Shown(dialog);
      double sum = 0;
      // Image and display have the same size, so byte i of one belongs to byte i of the other. The
      // first byte of a pixel is no colour.
      for (std::size_t i = 0; i < shown.size(); ++i)
        if (i % 4 != 0) sum += std::abs(shown[i] - image_.bytes[i]);
      errors.push_back(sum / (3 * kWidth * kHeight));
    });
  }
  Accept();
  ASSERT_EQ(errors.size(), 5u);
  for (std::size_t i = 1; i < errors.size(); ++i) EXPECT_LT(errors[i], errors[i - 1]) << i;
  EXPECT_LT(errors.back(), 2);
}

TEST_F(StdCPreview, BeginsAtThePartAskedForAndFollowsTheMouse) {
  // The part's middle is x = 221 and half the display is 121, so the view begins at 100.
  constexpr Rect part = RectAt(200, 0, 42, 200);
  Use(Map(1210, 200), kOwnSize, &part);
  ExpectShown(100, 341, 100);
  Do("14=-60,500");
  // Dragging left by 60 moves the view right to 160. Dragging down stops at the image's top, which
  // puts the middle row at 91.
  ExpectShown(160, 401, 91);
  ExpectCursor(0);
  Do("14=-600,0");
  ExpectShown(760, 1001, 91);
  Do("14");
  ExpectCursor(-19071);

  Do("Option-14");
  ExpectBeeps(1);
  ExpectCursor(-19068);
  // Half the scale shows 484 columns about the old middle, 881: 639 to 1122. The whole height now
  // fits, centred on 100.
  Do("Option-Shift-14");
  ExpectShown(639, 1122, 100);
  ExpectCursor(-19069);
  Do("Option-Shift-14 Option-Shift-14 Option");
  ExpectShown(0, 1209, 100);
  ExpectCursor(-19070);
  Accept();
}

TEST_F(StdCPreview, ACompressorSeesThePictureWhenItCorrectsQualities) {
  Use(Map(kWidth, kHeight), 0);
  Allow('avrg');
  const int before = dialog_compressors::PicturesSeen();
  Accept("7=300");
  EXPECT_GT(dialog_compressors::PicturesSeen(), before);
}

TEST_F(StdCPreview, AKeyStopsItsCompressionForTwoSeconds) {
  NeedLinuxFor("libjpeg");
  Use(Map(kWidth, kHeight), 0);
  // Two seconds are 120 ticks: after 115 the display is still blank, and 6 more pass the limit.
  Do("5=JPEG Command-3 wait=0 Space wait=115");
  ExpectBlank();
  Do("wait=6");
  ExpectShown(0, kWidth - 1, kHeight / 2);
  Accept();
}

TEST_F(StdCPreview, ShowsAllOfAPictureFile) {
  const PixMapHandle pixels = Use(Map(484, 364), 0);
  const Rect frame = (*pixels)->bounds;
  const OwnedHandle picture(HostPictureRecordBegin(&frame));
  HostPixelsCopy(pixels, pixels, &frame, &frame, 0, nullptr);
  HostPictureRecordEnd();
  TemporaryFile file;
  u32 size = HostHandleSize(picture.Get());
  const i16 written = file.OpenToWrite();
  HostFileWrite(written, &size, *picture.Get());

  CallStdCompressionSetTestImageFile(settings_, file.OpenToRead(), nullptr, kFitted);
  ExpectShown(0, 483, 182);
  // At its own size the middle 242 of the 484 columns remain, from 121.
  Do("Option-14");
  ExpectShown(121, 362, 182);
  Look([this](Dialog) { CallStdCompressionSetTestImageFile(settings_, 0, nullptr, 0); });
  Do("wait=1");
  ExpectBlank();
  Accept();
}

}  // namespace
