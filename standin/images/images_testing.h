/*
 * Gives image tests a fixture that makes, fills, compares and releases offscreens. Every world
 * made through NewWorld is entered in worlds_, which TearDown empties, so tests can pass worlds
 * around without owning them. Pixels are reached directly in memory at 4 bytes each, so a world of
 * another format has to go through InColours before its pixels are read.
 */
#pragma once

#include <array>
#include <cstring>
#include <vector>

#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

// For tests that draw into offscreens, which it releases.
class HostImages : public HostTest {
 protected:
  using Pixel = std::array<u8, 4>;  // alpha, red, green, blue

  static constexpr Pixel kWhite{255, 255, 255, 255}, kBlack{255, 0, 0, 0};

  void TearDown() override {
    // No world may still be the current one when it is released.
    HostOffscreenSetCurrent(nullptr, nullptr);
    for (const Offscreen world : worlds_) HostOffscreenRelease(world);
    worlds_.clear();
    HostTest::TearDown();
  }

  Offscreen NewWorld(FourCC format, i16 width, i16 height) {
    // Height comes before width, as a Rect is top, left, bottom, right.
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
  Offscreen NewPlainWorld(i16 width, i16 height, Pixel colour) {
    const Offscreen world = NewWorld(32, width, height);
    for (i16 y = 0; y < height; ++y)
      for (i16 x = 0; x < width; ++x) std::memcpy(At(world, x, y), colour.data(), 4);
    return world;
  }
  static Pixel Gray(u8 level) { return {255, level, level, level}; }
  // Red follows x and green follows y, so colours differ up to 16 by 16 pixels. At 16 they start
  // again: 16 * 16 = 256 becomes 0.
  static Pixel TestPixel(int x, int y) {
    return {255, static_cast<u8>(16 * x), static_cast<u8>(16 * y), static_cast<u8>(40 + x * y)};
  }
  static u8* At(Offscreen world, int x, int y) {
    const PixMap& map = **HostOffscreenPixmap(world);
    // Rows may be longer than their pixels, so the step is the map's row length and not the width
    // times 4.
    return static_cast<u8*>(map.base) + y * HostPixmapRowBytes(&map) + x * 4;
  }
  static Pixel PixelAt(Offscreen world, int x, int y) {
    Pixel pixel;
    std::memcpy(pixel.data(), At(world, x, y), 4);
    return pixel;
  }
  static void Copy(Offscreen from, const Rect& source, Offscreen to, const Rect& destination,
                   i16 mode = kCopyMode) {
    HostPixelsCopy(HostOffscreenPixmap(from), HostOffscreenPixmap(to), &source, &destination, mode,
                   nullptr);
    EXPECT_EQ(HostDrawError(), kSuccess);
  }
  // A world of any format as one of 32 bits.
  Offscreen InColours(Offscreen world) {
    const Rect all = (*HostOffscreenPixmap(world))->bounds;
    // Right and bottom serve as width and height because the bounds start at (0, 0).
    const Offscreen copy = NewWorld(32, all.right, all.bottom);
    Copy(world, all, copy, all);
    return copy;
  }

  static OwnedHandle NewDescription(FourCC codecType, i16 width, i16 height, i16 depth) {
    OwnedHandle handle(HostHandleNewZeroedA(sizeof(ImageFormatDesc)));
    ImageFormatDesc& description = DescriptionOf(handle.Get());
    description.size = sizeof description;
    description.codecType = codecType;
    description.width = width;
    description.height = height;
    description.depth = depth;
    // -1 stands for no colour table; a zero left from the new handle would point to one in an
    // extension.
    description.colourTableId = -1;
    return handle;
  }

  struct Image {
    OwnedHandle description;
    std::vector<u8> bytes;
  };
  static Image Compress(Offscreen world, FourCC codecType) {
    const PixMapHandle map = HostOffscreenPixmap(world);
    u32 size = 0;
    // The size is only known after compressing, so the buffer starts with the upper limit and is
    // cut to dataSize at the end.
    EXPECT_EQ(HostImageMaxCompressionSize(map, nullptr, 0, 1024, codecType, 0, &size), kSuccess);
    Image image{OwnedHandle(HostHandleNewA(0)), std::vector<u8>(size)};
    EXPECT_EQ(HostImageCompress(map, nullptr, 0, 1024, codecType, 0, nullptr, 0, 0, nullptr,
                                nullptr, image.description.Get(), image.bytes.data()),
              kSuccess);
    image.bytes.resize(DescriptionOf(image.description.Get()).dataSize);
    return image;
  }
  static Status Decompress(const Image& image, Offscreen into) {
    // Follows the bytes as they are now, so a test may shorten or lengthen them before this call.
    DescriptionOf(image.description.Get()).dataSize = static_cast<i32>(image.bytes.size());
    return HostImageDecompress(image.bytes.data(), image.description.Get(),
                               HostOffscreenPixmap(into), nullptr, nullptr, kCopyMode, nullptr);
  }

  std::vector<Offscreen> worlds_;
};
