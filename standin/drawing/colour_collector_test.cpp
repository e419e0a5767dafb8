/*
 * Tests colour collectors through the host's calls, from offscreens to the finished table. Collect
 * runs a whole life of a collector and brings the entries back to 8 bits a channel. One test wants
 * few colours back unchanged, the other measures how well 256 entries stand for many.
 */
#include <random>
#include <set>

#include "standin/images/images_testing.h"

namespace {

class ColourCollection : public HostImages {
 protected:
  Offscreen NewWorldOf(i16 width, i16 height, const std::function<Pixel(int x, int y)>& colour) {
    const Offscreen world = NewWorld(32, width, height);
    for (i16 y = 0; y < height; ++y)
      for (i16 x = 0; x < width; ++x) std::memcpy(At(world, x, y), colour(x, y).data(), 4);
    return world;
  }

  static std::vector<Pixel> Collect(std::initializer_list<Offscreen> worlds) {
    ColourCollector collector = nullptr;
    EXPECT_EQ(HostColourCollectorNew(1, 256, 2, 0, &collector), kSuccess);
    for (const Offscreen world : worlds)
      EXPECT_EQ(HostColourCollectorAdd(collector, HostOffscreenPixmap(world)), kSuccess);
    ColourTable table = nullptr;
    EXPECT_EQ(HostColourCollectorGetTable(collector, 256, &table), kSuccess);
    // The entries are copied before the release, because the table belongs to the collector.
    std::vector<Pixel> colours;
    for (const ColourEntry& entry : static_cast<ColourTableRecord*>(*table)->entries)
      colours.push_back({255, static_cast<u8>(entry.red >> 8), static_cast<u8>(entry.green >> 8),
                         static_cast<u8>(entry.blue >> 8)});
    HostColourCollectorRelease(collector);
    return colours;
  }
};

}  // namespace

TEST_F(ColourCollection, KeepsUpTo256ColoursExactly) {
  // Neighbours, one of them far more frequent than the others.
  const auto close = [](int x, int y) {
    return Pixel{255, 100, static_cast<u8>(1 + y), static_cast<u8>(x)};
  };
  // The second world adds 40,000 pixels of one colour to the 256 that have one pixel each, which
  // pulls the means far to one side. Cuts must still separate all neighbours.
  const std::vector<Pixel> colours =
      Collect({NewWorldOf(16, 16, close), NewPlainWorld(200, 200, close(15, 0))});
  std::set<Pixel> wanted;
  for (int i = 0; i < 256; ++i) wanted.insert(close(i % 16, i / 16));
  EXPECT_EQ(std::set(colours.begin(), colours.end()), wanted);

  std::vector<Pixel> one(256, kBlack);
  one[0] = Gray(9);
  EXPECT_EQ(Collect({NewPlainWorld(3, 3, Gray(9))}), one);
  EXPECT_EQ(Collect({}), std::vector<Pixel>(256, kBlack));
}

TEST_F(ColourCollection, SpreadsItsEntriesOverMoreColours) {
  std::minstd_rand random;
  const auto level = [&](int least) { return static_cast<u8>(least + random() % 64); };
  const auto any = [&](int, int) { return Pixel{255, level(0), level(90), level(192)}; };
  // 65,536 random picks from 64 * 64 * 64 colours give about 58,000 different ones. That is more
  // than the census has cells for, so this covers widened cells too.
  const std::vector<Pixel> colours = Collect({NewWorldOf(256, 256, any)});

  // 256 equal cubes in one of side 64 have sides of 10.1, and a mean squared error of 25.4.
  int squares = 0;
  for (int i = 0; i < 1000; ++i) {
    const Pixel pixel = any(0, 0);
    int nearest = INT_MAX;
    for (const Pixel& colour : colours) {
      int distance = 0;
      // Starts at 1 to pass over alpha.
      for (int c = 1; c < 4; ++c) distance += (pixel[c] - colour[c]) * (pixel[c] - colour[c]);
      nearest = std::min(nearest, distance);
    }
    squares += nearest;
  }
  EXPECT_LT(squares / 1000, 36);
}
