/*
 * Computes synthetic pictures in integer arithmetic for exercising video compressors. Texture
 * builds one repeating tile from layers of hashed noise, ColourOfScene samples it at fractions of
 * a pixel, and Film combines that view with a moving object, brightness and fresh noise. Mixed,
 * Still, Photograph and SlideShow arrange Film's pictures, while Noise hashes byte positions
 * directly. Only the finished texture is kept between calls, so a frame depends on its arguments
 * alone and frames can be asked for in any order.
 */
#include "codecs/film_testing.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace film {
namespace {

using macroblocks::Rgb;
using Colour = std::array<int, 3>;

// Unsigned products wrap around, which the language defines, so equal arguments give equal results
// everywhere and noise never has to be stored.
u32 Hash(u32 a, u32 b, u32 c) {
  u32 value = a * 0x9E3779B1 + b * 0x85EBCA77 + c * 0xC2B2AE3D;
  value = (value ^ value >> 15) * 0x2C1B3C6D;
  value = (value ^ value >> 12) * 0x297A2D39;
  return value ^ value >> 15;
}

constexpr int kTile = 256;  // the texture repeats after that many pixels

// -128 to 127: random at the corners of square cells, and blended between them.
int Shade(int x, int y, int cell, u32 layer) {
  // The remainder blends the last cell into the first, so the tile repeats without a seam: cells
  // of 32 make 8 in a row, and x = 255 has its right corner at (7 + 1) % 8 = 0. The cell size must
  // divide kTile.
  const auto corner = [&](int right, int down) {
    const int cells = kTile / cell;
    return static_cast<i8>(Hash((x / cell + right) % cells, (y / cell + down) % cells, layer));
  };
  const int u = x % cell, v = y % cell;
  // The weights add up to cell * cell, divided out only at the end to round once. With cells of 4
  // and u = 1, the left corners count 3 and the right ones 1.
  return ((corner(0, 0) * (cell - u) + corner(1, 0) * u) * (cell - v) +
          (corner(0, 1) * (cell - u) + corner(1, 1) * u) * v) /
         (cell * cell);
}

const std::vector<Colour>& Texture() {
  static const std::vector<Colour> texture = [] {
    std::vector<Colour> colours;
    for (int y = 0; y < kTile; ++y)
      for (int x = 0; x < kTile; ++x) {
        // Only the sign of this layer counts, which turns its soft blend into hard borders 28
        // levels high.
        const int edge = Shade(x, y, 32, 1) > 0 ? 14 : -14;
        const int gray = 128 + edge + Shade(x, y, 16, 2) / 3 + Shade(x, y, 4, 3) / 8;
        const int red = Shade(x, y, 64, 4) / 2, blue = Shade(x, y, 32, 5) / 2;
        // Red and blue can leave the range of a byte, as gray reaches from 56 to 199 and a tint
        // from -64 to 63. They stay ints until Film clips them.
        colours.push_back({gray + red, gray - (red + blue) / 3, gray + blue});
      }
    return colours;
  }();
  return texture;
}

// The position is in sixths of a pixel.
Colour ColourOfScene(const std::vector<Colour>& texture, int scene, int x, int y) {
  constexpr int kPeriod = 6 * kTile;
  if (scene % 2 != 0) std::swap(x, y);
  // A remainder keeps the sign of a negative position, so the period is added and the remainder
  // taken again: -6 becomes 1530.
  x = ((x + scene * 6 * 101) % kPeriod + kPeriod) % kPeriod;
  y = ((y + scene * 6 * 59) % kPeriod + kPeriod) % kPeriod;
  const auto at = [&](int right, int down) -> const Colour& {
    return texture[(y / 6 + down) % kTile * kTile + (x / 6 + right) % kTile];
  };
  const Colour &a = at(0, 0), &b = at(1, 0), &c = at(0, 1), &d = at(1, 1);
  // At x = 15 this is pixel 2 with u = 3, an even mix with pixel 3.
  const int u = x % 6, v = y % 6;
  Colour colour;
  for (int i = 0; i < 3; ++i)
    colour[i] = ((a[i] * (6 - u) + b[i] * u) * (6 - v) + (c[i] * (6 - u) + d[i] * u) * v) / 36;
  // Scene 1 turns red, green, blue into green, blue, red. The scene must not be negative, or the
  // middle would lie before the array.
  std::rotate(colour.begin(), colour.begin() + scene % 3, colour.end());
  return colour;
}

// The next picture has come in from the left by so many columns.
Frame Pushed(const Frame& before, const Frame& next, int columns) {
  // Both frames must be kArgb and of one size. At a width of 320 and 40 columns, x = 0 shows
  // column 280 of next and x = 40 shows column 0 of before.
  return Paint(before.width, before.height, [&](int x, int y) {
    const bool isNext = x < columns;
    const int from = isNext ? x + next.width - columns : x - columns;
    return macroblocks::RgbAt<SourceFormat::kArgb>((isNext ? next : before).Pixels().bytes.Row(y),
                                                   from);
  });
}

u8 Clipped(int value) { return static_cast<u8>(std::clamp(value, 0, 255)); }

void AppendYuv(Rgb first, Rgb second, u8 sign, std::vector<u8>& bytes) {
  const auto luma = [](Rgb c) { return Clipped((77 * c.red + 150 * c.green + 29 * c.blue) >> 8); };
  // Both pixels share the chroma of the first. A sign of 0x80 flips the top bit, which turns
  // values around 128 into signed ones around 0.
  const u8 cb = Clipped(128 + (first.blue - luma(first)) * 144 / 256) ^ sign;
  const u8 cr = Clipped(128 + (first.red - luma(first)) * 183 / 256) ^ sign;
  bytes.insert(bytes.end(), {luma(first), cb, luma(second), cr});
}

}  // namespace

// Width and height must be at least 1, since the object's place is a remainder by them. The object
// takes its texture relative to its own corner, so the texture travels with it.
Frame Film(int width, int height, int frameNumber, const Shot& shot) {
  const std::vector<Colour>& texture = Texture();
  const int objectLeft = (width / 4 + 3 * frameNumber) % width;
  const int objectTop = (height / 4 + 2 * frameNumber) % height;
  return Paint(width, height, [&](int x, int y) {
    const bool inObject = shot.withObject && x >= objectLeft && x < objectLeft + width / 4 &&
                          y >= objectTop && y < objectTop + height / 4;
    const Colour colour =
        inObject ? ColourOfScene(texture, shot.scene + 1, 6 * (x - objectLeft), 6 * (y - objectTop))
                 : ColourOfScene(texture, shot.scene, 6 * x + frameNumber * shot.pan.x,
                                 6 * y + frameNumber * shot.pan.y);
    const u32 random = Hash(x, y, frameNumber);
    const auto sample = [&](int i) {
      // Each channel uses its own byte of the hash. At a noise of 3, byte * 7 / 256 is 0 to 6, and
      // taking off 3 leaves -3 to 3.
      const int noise = static_cast<int>(random >> 8 * i & 0xFF) * (2 * shot.noise + 1) / 256;
      return Clipped(colour[i] * shot.brightness / 256 + noise - shot.noise);
    };
    return Rgb{sample(0), sample(1), sample(2)};
  });
}

Frame Mixed(int width, int height, int frameNumber) {
  const int n = frameNumber % kMixedFrames;
  if (n < 7) return Film(width, height, n);
  // Frame 6 again, noise included, so these two pictures equal the one before.
  if (n < 9) return Film(width, height, 6);
  // Back over the same ground, then a cut, and there and back in the two other directions.
  if (n < 11) return Film(width, height, 6 - 2 * (n - 8));
  // The frame numbers run 2, 1, 0, 1, 2, so the pan turns round in the middle.
  if (n < 16)
    return Film(width, height, std::abs(n - 13), {.scene = 2, .pan = {26, 33}, .noise = 0});
  // The view stands at frame 2 while brightness falls through 192, 128 and 64 to 0, where it stays
  // for two frames.
  if (n < 21)
    return Film(width, height, 2,
                {.scene = 2, .pan = {26, 33}, .brightness = 64 * std::max(19 - n, 0)});
  return Film(width, height, n, {.scene = 3, .pan = {-6, 0}, .noise = 40});
}

Frame Still(int width, int height, bool afterCut) {
  Shot shot{.pan = {}, .withObject = false, .noise = 0, .brightness = 128};
  if (afterCut) shot = {.scene = 2, .pan = {}, .withObject = false, .noise = 40};
  return Film(width, height, 0, shot);
}

Frame Photograph(int width, int height, int scene) {
  // Taking every fourth pixel without averaging keeps the detail sharp: the finest cells are 4
  // pixels wide, so neighbours fall into different ones.
  const Frame large = Film(4 * width, 4 * height, 0, {.scene = scene, .noise = 0});
  return Paint(width, height, [&](int x, int y) {
    return macroblocks::RgbAt<SourceFormat::kArgb>(large.Pixels().bytes.Row(4 * y), 4 * x);
  });
}

std::vector<TimedFrame> SlideShow(int width, int height) {
  constexpr f64 kUsual = 0.1;
  constexpr int kFramesToSettle = 8, kSteps = 8;
  const Frame black = Paint(width, height, [](int, int) { return Rgb{}; });
  const Frame title = Paint(width, height, [&](int x, int y) {
    const bool inLetter =
        std::abs(2 * y - height) < height / 5 && x / 4 % 2 == 0 && (x + y) % 7 > 1;
    return inLetter ? Rgb{235, 235, 235} : Rgb{};
  });
  const auto withBars = [&](Frame frame) {
    const int bar = height / 6 * frame.RowBytes();
    // The bars are copied from black instead of zeroed because its alpha bytes are 255.
    std::copy_n(black.bytes.begin(), bar, frame.bytes.begin());
    std::copy_n(black.bytes.begin(), bar, frame.bytes.end() - bar);
    return frame;
  };

  std::vector<TimedFrame> show{{black, 0.005}};
  show.insert(show.end(), 12, {black, kUsual});
  for (int n = 0; n < 20; ++n)
    show.push_back({withBars(Film(width, height, n, {.scene = 1})), kUsual, n >= kFramesToSettle});
  show.insert(show.end(), 15, {title, kUsual});
  const auto addPhotograph = [&](int scene) {
    const Frame frame = withBars(Photograph(width, height, scene));
    show.insert(show.end(), kFramesToSettle, {frame, kUsual});
    show.insert(show.end(), 15, {frame, kUsual, true});
  };
  addPhotograph(0);
  for (const int scene : {2, 3, 4}) {
    // The copy of the last frame is needed, as push_back may move the vector's elements.
    const Frame before = show.back().frame, next = withBars(Photograph(width, height, scene));
    for (int step = 1; step < kSteps; ++step)
      show.push_back({Pushed(before, next, width * step / kSteps), kUsual});
    show.push_back({next, 4, true});
  }
  addPhotograph(5);
  return show;
}

Frame Noise(int width, int height, u32 seed, SourceFormat format) {
  Frame frame{format, width, height, {}};
  frame.bytes.resize(static_cast<std::size_t>(frame.RowBytes()) * height);
  for (u32 i = 0; i < frame.bytes.size(); ++i) frame.bytes[i] = static_cast<u8>(Hash(i, seed, 0));
  return frame;
}

Frame InFormat(const Frame& frame, SourceFormat format) {
  if (format == SourceFormat::kArgb) return frame;
  std::vector<u8> bytes;
  bytes.reserve(static_cast<std::size_t>(BytesOfRow(format, frame.width)) * frame.height);
  for (int y = 0; y < frame.height; ++y) {
    // An odd width leaves the last pixel without a partner, so it is paired with itself.
    const auto at = [&](int x) {
      return macroblocks::RgbAt<SourceFormat::kArgb>(frame.Pixels().bytes.Row(y),
                                                     std::min(x, frame.width - 1));
    };
    for (int x = 0; x < frame.width; ++x) {
      const auto [red, green, blue] = at(x);
      if (format == SourceFormat::kRgb) {
        bytes.insert(bytes.end(), {red, green, blue});
      } else if (format == SourceFormat::kRgb555) {
        // Big-endian, top bit clear: 255, 128, 8 becomes 0x7E01.
        const int word = red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
        bytes.insert(bytes.end(), {static_cast<u8>(word >> 8), static_cast<u8>(word)});
      } else if (x % 2 == 0) {
        AppendYuv(at(x), at(x + 1), format == SourceFormat::kYuvu ? 0x80 : 0, bytes);
      }
    }
  }
  return {format, frame.width, frame.height, std::move(bytes)};
}

}  // namespace film
