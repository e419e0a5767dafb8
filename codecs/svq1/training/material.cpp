/*
 * Paints reproducible scenes from a seed. PaintScene draws noise and a drift, lays shapes from
 * large to small on a canvas of double size, blurs and halves it and adds grain. The frames of a
 * scene share the draws from the main Dice, so they show the same shapes and differ in the
 * positions and the grain. The order of draws is thus part of the result: one more, or one moved,
 * changes what follows it.
 */
#include "codecs/svq1/training/material.h"

#include <algorithm>
#include <cstdlib>
#include <random>

namespace svq1::training {
namespace {

using macroblocks::MotionVector;

// Scenes are painted at twice the size, which gives soft edges and motion by half samples.
constexpr int kWidth = 2 * 352, kHeight = 2 * 288;
// Has to be a power of two: Paint wraps coordinates with & (kTile - 1), which turns -1 into 255,
// and the cells of the noise have to divide it evenly.
constexpr int kTile = 256;

// The standard fixes this generator's numbers, but not those of its distributions.
class Dice {
 public:
  explicit Dice(u32 seed) : generator_(seed) {}

  // Both ends are included: for -3 to 3, a 12 from the generator gives 12 % 7 = 5 and so 2. A
  // range of one value still uses up a number.
  int Between(int least, int most) {
    return least + static_cast<int>(generator_() % (most - least + 1));
  }
  int Around0(int most) { return Between(-most, most); }
  // Braces evaluate x before y; between the arguments of a function call the order would be up to
  // the compiler.
  MotionVector Vector(int most) { return {Around0(most), Around0(most)}; }

 private:
  std::mt19937 generator_;
};

u8 Clipped(int value) { return static_cast<u8>(std::clamp(value, 0, 255)); }

// A tile of several octaves, each random at the corners of its cells and blended between them.
std::vector<int> NoiseTile(Dice& dice) {
  std::vector<int> tile(kTile * kTile);
  // Cells of 2, 4, 8, 16, 32 and 64 get the strengths 24, 36, 54, 81, 121 and 181, so the coarse
  // structure dominates.
  for (int cell = 2, strength = 24; cell <= 64; cell *= 2, strength += strength / 2) {
    const int cells = kTile / cell;
    std::vector<int> corners(cells * cells);
    for (int& corner : corners) corner = dice.Around0(strength);
    for (int y = 0; y < kTile; ++y)
      for (int x = 0; x < kTile; ++x) {
        const auto across = [&](int row) {
          // Rows and columns wrap to the first corner after the last, so the tile repeats without
          // a seam.
          const int* const values = &corners[row % cells * cells];
          return values[x / cell] * (cell - x % cell) + values[(x / cell + 1) % cells] * (x % cell);
        };
        tile[y * kTile + x] +=
            (across(y / cell) * (cell - y % cell) + across(y / cell + 1) * (y % cell)) /
            (cell * cell);
      }
  }
  return tile;
}

struct Shape {
  MotionVector centre;
  int radius;
  MotionVector axis;  // its direction, in 16ths; the longer, the smaller the shape
  int slimness;
  bool isRound;
  int shade;
  MotionVector gradient;  // in 256ths
  int roughness;          // in 256ths of the noise
  MotionVector noiseCorner;

  bool Covers(int x, int y) const {
    // With axis {16, 0}, radius 20 and slimness 4 the shape reaches 20 along x and 5 along y. The
    // squares can exceed 32 bits, hence i64.
    const i64 along = x * axis.x + y * axis.y, across = (y * axis.x - x * axis.y) * slimness;
    const i64 reach = 16 * radius;
    return isRound ? along * along + across * across <= reach * reach
                   : std::max(std::abs(along), std::abs(across)) <= reach;
  }
};

// It stands out from what lies below it by little more often than by much.
Shape RandomShape(Dice& dice, int radius, bool isBusy) {
  Shape shape;
  shape.centre = {dice.Between(0, kWidth - 1), dice.Between(0, kHeight - 1)};
  shape.radius = dice.Between(radius, 2 * radius);
  shape.axis = dice.Between(0, 3) == 0 ? MotionVector{16, 0} : MotionVector{16, dice.Around0(16)};
  if (dice.Between(0, 1)) std::swap(shape.axis.x, shape.axis.y);
  shape.slimness = 1 << dice.Between(0, 2);
  shape.isRound = dice.Between(0, 1);
  shape.shade = 128 + dice.Around0(110 >> dice.Between(0, isBusy ? 1 : 2));
  // Large shapes get gentle slopes: at most 16/256 per step for a radius of 256, but up to 256/256
  // from 16 down.
  shape.gradient = dice.Vector(std::min(4096 / radius, 256) >> dice.Between(0, 3));
  shape.roughness = (isBusy ? 96 : 40) >> dice.Between(0, 4);
  shape.noiseCorner = dice.Vector(kTile);
  return shape;
}

void Paint(const Shape& shape, const std::vector<int>& noise, Picture& canvas) {
  const auto [centreX, centreY] = shape.centre;
  // The corner of a slanted square lies up to 1.21 radii from the centre along x or y, so 3/2
  // leaves nothing out.
  const int reach = shape.radius * 3 / 2;
  for (int y = std::max(-reach, -centreY); y < std::min(reach, kHeight - centreY); ++y)
    for (int x = std::max(-reach, -centreX); x < std::min(reach, kWidth - centreX); ++x) {
      if (!shape.Covers(x, y)) continue;
      // Noise and slope are counted from the shape's centre, so its texture moves with it from
      // frame to frame.
      const int grain = noise[((y + shape.noiseCorner.y) & (kTile - 1)) * kTile +
                              ((x + shape.noiseCorner.x) & (kTile - 1))];
      const int slope = x * shape.gradient.x + y * shape.gradient.y;
      canvas.At(centreX + x, centreY + y) =
          Clipped(shape.shade + ((slope + grain * shape.roughness) >> 8));
    }
}

Picture Halved(const Picture& from) {
  Picture to{from.width / 2, from.height / 2};
  for (int y = 0; y < from.height; y += 2)
    for (int x = 0; x < from.width; x += 2)
      to.At(x / 2, y / 2) = Clipped(
          (from.At(x, y) + from.At(x + 1, y) + from.At(x, y + 1) + from.At(x + 1, y + 1) + 2) / 4);
  return to;
}

// By 1 2 1 in both directions.
Picture Smoothed(const Picture& from) {
  Picture to{from.width, from.height};
  for (int y = 0; y < from.height; ++y)
    for (int x = 0; x < from.width; ++x) {
      // Beyond the border the outermost sample counts again, so the weights add up to 16 there
      // too.
      const auto across = [&](int row) {
        return from.At(std::max(x - 1, 0), row) + 2 * from.At(x, row) +
               from.At(std::min(x + 1, from.width - 1), row);
      };
      to.At(x, y) = Clipped((across(std::max(y - 1, 0)) + 2 * across(y) +
                             across(std::min(y + 1, from.height - 1)) + 8) /
                            16);
    }
  return to;
}

}  // namespace

Picture PaintScene(int scene, int frame) {
  Dice dice(scene);
  const bool isBusy = scene % 2 == 0;
  const std::vector<int> noise = NoiseTile(dice);
  const MotionVector drift = dice.Vector(3);

  Picture canvas{kWidth, kHeight};
  std::ranges::fill(canvas.samples, 128);
  for (int radius = 256, count = 12; radius >= (isBusy ? 4 : 16); radius /= 2) {
    for (int n = 0; n < count; ++n) {
      Shape shape = RandomShape(dice, radius, isBusy);
      const MotionVector own = dice.Vector(dice.Between(0, 3) == 0 ? 2 : 0);
      shape.centre.x += frame * (drift.x + own.x);
      shape.centre.y += frame * (drift.y + own.y);
      Paint(shape, noise, canvas);
    }
    // A busy scene gets 12, 30, 75, 187, 467, 1167 and 2917 shapes from size to size, a calm one
    // 12, 18, 27, 40 and 60.
    count = isBusy ? count * 5 / 2 : count * 3 / 2;
  }

  for (int times = dice.Between(0, isBusy ? 1 : 3); times > 0; --times) canvas = Smoothed(canvas);
  Picture picture = Halved(canvas);
  for (int times = isBusy ? 0 : dice.Between(0, 2); times > 0; --times) picture = Smoothed(picture);
  const int grain = dice.Between(0, isBusy ? 2 : 1);
  // Frames 0 and 1 get seeds of their own, so their grain differs and prediction cannot remove it.
  // A frame 2 would share its seed with frame 0 of the next scene.
  Dice grainDice(~(2 * scene + frame));
  for (u8& sample : picture.samples) sample = Clipped(sample + grainDice.Around0(grain));
  return picture;
}

}  // namespace svq1::training
