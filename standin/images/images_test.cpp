#include "host/images.h"

#include <array>
#include <cstring>
#include <vector>

#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "standin/host_test.h"

namespace {

using Pixel = std::array<u8, 4>;  // alpha, red, green, blue

class HostImages : public HostTest {
 protected:
  void TearDown() override {
    HostOffscreenSetCurrent(nullptr, nullptr);
    for (const Offscreen world : worlds_) HostOffscreenRelease(world);
    worlds_.clear();
    HostTest::TearDown();
  }

  Offscreen NewWorld(FourCC format, i16 width, i16 height) {
    const Rect bounds{0, 0, height, width};
    Offscreen world = nullptr;
    EXPECT_EQ(HostOffscreenNewForFormat(&world, format, &bounds, nullptr, nullptr, 0), kSuccess);
    worlds_.push_back(world);
    return world;
  }
  // A world of 32-bit pixels in which each one is another colour.
  Offscreen NewTestWorld(i16 width, i16 height) {
    const Offscreen world = NewWorld(32, width, height);
    for (i16 y = 0; y < height; ++y)
      for (i16 x = 0; x < width; ++x) {
        const Pixel pixel = TestPixel(x, y);
        std::memcpy(At(world, x, y), pixel.data(), 4);
      }
    return world;
  }
  static Pixel TestPixel(int x, int y) {
    return {255, static_cast<u8>(16 * x), static_cast<u8>(16 * y), static_cast<u8>(40 + x * y)};
  }
  static u8* At(Offscreen world, int x, int y) {
    const PixMap& map = **HostOffscreenPixmap(world);
    return static_cast<u8*>(map.base) + y * HostPixmapRowBytes(&map) + x * 4;
  }
  static Pixel PixelAt(Offscreen world, int x, int y) {
    Pixel pixel;
    std::memcpy(pixel.data(), At(world, x, y), 4);
    return pixel;
  }
  static void Copy(Offscreen from, const Rect& source, Offscreen to, const Rect& destination) {
    HostPixelsCopy(HostOffscreenPixmap(from), HostOffscreenPixmap(to), &source, &destination, 0,
                   nullptr);
    EXPECT_EQ(HostDrawError(), kSuccess);
  }

  std::vector<Offscreen> worlds_;
};

}  // namespace

TEST_F(HostImages, EveryPixelFormatKeepsColoursAsFarAsItCan) {
  struct Case {
    FourCC format;
    int error;
  };
  const i16 width = 10, height = 6;
  const Rect all{0, 0, height, width};
  const Offscreen source = NewTestWorld(width, height);
  for (const Case& c :
       {Case{24, 0}, Case{'24BG', 0}, Case{'BGRA', 0}, Case{'ABGR', 0}, Case{'RGBA', 0},
        Case{16, 8}, Case{'L555', 8}, Case{'L565', 8}, Case{'v408', 3}, Case{'r408', 3},
        Case{'2vuy', 20}, Case{'yuvs', 20}, Case{'yuvu', 20}, Case{8, 40}, Case{4, 130}}) {
    const Offscreen there = NewWorld(c.format, width, height), back = NewWorld(32, width, height);
    Copy(source, all, there, all);
    Copy(there, all, back, all);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (int i = 1; i < 4; ++i)
          EXPECT_NEAR(PixelAt(back, x, y)[i], TestPixel(x, y)[i], c.error)
              << "format " << c.format << " at " << x << ", " << y;
  }
}

TEST_F(HostImages, CopiesAndScalesInsideTheDestinationOnly) {
  const Offscreen source = NewTestWorld(8, 8), destination = NewWorld(32, 8, 8);
  Copy(source, {2, 2, 4, 4}, destination, {-2, 4, 2, 12});  // twice as high, four times as wide
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) {
      const bool drawn = y < 2 && x >= 4;
      EXPECT_EQ(PixelAt(destination, x, y), drawn ? TestPixel(2, 3) : Pixel{}) << x << ", " << y;
    }
}

TEST_F(HostImages, PixelsThatShareAByteLeaveTheirNeighboursAlone) {
  const Offscreen black = NewWorld(1, 16, 1), white = NewWorld(32, 4, 1);
  const PixMap& map = **HostOffscreenPixmap(black);
  std::memset(map.base, 0xFF, 2);  // the last entry is black
  std::memset(At(white, 0, 0), 0xFF, 16);
  Copy(white, {0, 0, 1, 4}, black, {0, 5, 1, 9});
  EXPECT_EQ(static_cast<u8*>(map.base)[0], 0b11111000);
  EXPECT_EQ(static_cast<u8*>(map.base)[1], 0b01111111);
}

TEST_F(HostImages, DescriptionsKeepExtensionsAndProperties) {
  OwnedHandle description;
  const Offscreen world = NewWorld(32, 720, 480);
  ASSERT_EQ(HostImageDescFromPixmap(HostOffscreenPixmap(world), description.Out()), kSuccess);
  const auto* record = static_cast<const ImageFormatDesc*>(*description.Get());
  EXPECT_EQ(record->codecType, FourCC{'raw '});
  EXPECT_EQ(record->dataSize, 720 * 480 * 4);

  const u32 aspect[] = {10, 11};
  ASSERT_EQ(HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', 8, aspect), kSuccess);
  EXPECT_NE(HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', 4, aspect), kSuccess);
  OwnedHandle stored;
  ASSERT_EQ(HostImageDescGetExtension(description.Get(), stored.Out(), 'pasp', 1), kSuccess);
  EXPECT_EQ(std::memcmp(*stored.Get(), "\0\0\0\x0A\0\0\0\x0B", 8), 0) << "big-endian there";
  u32 read[2], width = 0, used = 0;
  ASSERT_EQ(HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', 8, read, &used), kSuccess);
  EXPECT_EQ(read[1], 11u);
  HostImageDescGetProperty(description.Get(), 'idsc', 'pdsw', 4, &width, nullptr);
  EXPECT_EQ(width, 655u) << "720 pixels of 10/11";

  const OwnedHandle data(HostHandleNewZeroedA(3));
  HostImageDescAddExtension(description.Get(), data.Get(), 'test');
  HostImageDescAddExtension(description.Get(), data.Get(), 'test');
  i32 count = 0;
  HostImageDescCountExtensions(description.Get(), 'test', &count);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(HostImageDescRemoveExtension(description.Get(), 'pasp', 1), kSuccess);
  EXPECT_EQ(HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', 8, read, nullptr),
            kPropertyUnknown);
  EXPECT_EQ(HostHandleSize(description.Get()), sizeof(ImageFormatDesc) + 2 * (8 + 3));
}

TEST_F(HostImages, PicturesPlayBackWhatWasDrawnWhileTheyWereRecorded) {
  const Offscreen source = NewTestWorld(8, 8), destination = NewWorld(32, 16, 16);
  const Rect frame{0, 0, 8, 8}, corner{0, 0, 4, 4}, inside{2, 2, 6, 6}, twice{0, 0, 16, 16};
  HostOffscreenSetCurrent(destination, nullptr);
  const PictureHandle picture = HostPictureRecordBegin(&frame);
  HostRectErase(&frame);
  HostPixelsCopy(HostOffscreenPixmap(source), HostOffscreenPixmap(destination), &corner, &inside, 0,
                 nullptr);
  HostPictureRecordEnd();
  EXPECT_EQ(PixelAt(destination, 3, 3), Pixel{}) << "recorded, not drawn";

  HostPictureDraw(picture, &twice);
  EXPECT_EQ(HostDrawError(), kSuccess);
  EXPECT_EQ(PixelAt(destination, 0, 0), (Pixel{255, 255, 255, 255}));
  EXPECT_EQ(PixelAt(destination, 4, 4), TestPixel(0, 0));
  EXPECT_EQ(PixelAt(destination, 11, 11), TestPixel(3, 3));
  EXPECT_EQ(PixelAt(destination, 12, 12), (Pixel{255, 255, 255, 255}));

  // A picture from elsewhere may hold anything.
  u8* bytes = static_cast<u8*>(*picture);
  const u32 size = HostHandleSize(picture);
  for (u32 i = 10; i < size; ++i) {
    const u8 saved = std::exchange(bytes[i], 0xFF);
    HostPictureDraw(picture, &twice);
    bytes = static_cast<u8*>(*picture);
    bytes[i] = saved;
  }
  HostPictureRelease(picture);
}
