/*
 * Turns strips of pixels into RPZA elements, one 4x4 block after another in raster order.
 * EncodeBlocks loads each block into planes of 0 to 255 through Source16 or Source32, so that the
 * rest of the code and its limits are the same for both depths. Unchanged blocks and blocks of one
 * colour are collected by RunWriter; others are written directly, as four colours with indices or
 * as sixteen colours. A pending run must be closed before a direct write and at the end of each
 * block row, or elements would come out in the wrong order. The threshold functions turn quality
 * settings into the limits used here.
 */
#include "codecs/rpza/rpza_encoder.h"

#include <algorithm>
#include <array>
#include <functional>

#include "codecs/rpza/rpza_bitstream.h"

namespace rpza {
namespace {

// One value for each pixel of a block, in raster order. All arithmetic fits 16 bits, so that the
// compiler turns the loops over a block into vector code.
using Plane = std::array<i16, 16>;

// Also holds the sums of a whole block: 16 x 255 = 4080 a component, whose luma, 7 x 4080 = 28560,
// still fits.
struct Colour {
  i16 red, green, blue;
};

struct Block {
  Plane red, green, blue;

  Colour At(int pixel) const { return {red[pixel], green[pixel], blue[pixel]}; }
};

// Weights near those of the eye, in whole numbers: the greatest luma is 7 x 255.
constexpr i16 Luma(i16 red, i16 green, i16 blue) { return 2 * red + 4 * green + blue; }
constexpr i16 Luma(Colour c) { return Luma(c.red, c.green, c.blue); }

// The format counts a step down as one less than the same step up.
constexpr i16 Magnitude(i16 difference) { return difference ^ (difference >> 15); }

// Keeps the top five bits of each component, so (255, 160, 8) becomes 0x7E81. The top bit of the
// word stays clear, which the block kinds rely on.
constexpr u16 Pack(Colour c) {
  return static_cast<u16>((c.red & 0xF8) << 7 | (c.green & 0xF8) << 2 | c.blue >> 3);
}

// Gathers a block's pixels before they are taken apart, so that both become vector code. The loops
// below must not be unrolled for that: GCC would do it first, and then find nothing to gain.
template <class Pixel>
std::array<Pixel, 16> LoadPixels(Pixels from) {
  std::array<Pixel, 16> pixels;
  for (int row = 0; row < 4; ++row)
    std::memcpy(&pixels[4 * row], from.first + row * from.rowBytes, 4 * sizeof(Pixel));
  return pixels;
}

struct Source16 {
  static constexpr int kPixelBytes = 2;

  static Block Load(Pixels from) {
    const std::array<u16, 16> pixels = LoadPixels<u16>(from);
    Block block;
#pragma GCC unroll 1
    for (int i = 0; i < 16; ++i) {
      // The words are big-endian and are swapped for a little-endian host. The masks then drop the
      // 16th bit and leave each component as a multiple of 8, up to 248.
      const u16 word = SwapBytes(pixels[i]);
      block.red[i] = word >> 7 & 0xF8;
      block.green[i] = word >> 2 & 0xF8;
      block.blue[i] = word << 3 & 0xF8;
    }
    return block;
  }
};

struct Source32 {
  static constexpr int kPixelBytes = 4;

  static Block Load(Pixels from) {
    const std::array<u32, 16> pixels = LoadPixels<u32>(from);
    Block block;
#pragma GCC unroll 1
    for (int i = 0; i < 16; ++i) {
      // Read as a little-endian word, the alpha byte is the lowest one; it is ignored.
      block.red[i] = pixels[i] >> 8 & 0xFF;
      block.green[i] = pixels[i] >> 16 & 0xFF;
      block.blue[i] = pixels[i] >> 24;
    }
    return block;
  }
};

// The worst pixel decides, not the sum over the block. As a step down counts one less, a pixel
// whose components each fell by 1 has a difference of 0 and passes even a limit of 0.
bool IsUnchanged(const Block& block, const Block& previous, i16 limit) {
  i16 greatest = 0;
  for (int i = 0; i < 16; ++i) {
    const i16 difference = Magnitude(block.red[i] - previous.red[i]) +
                           Magnitude(block.green[i] - previous.green[i]) +
                           Magnitude(block.blue[i] - previous.blue[i]);
    greatest = std::max(greatest, difference);
  }
  return greatest <= limit;
}

// Gathers neighbouring blocks of one kind into one element.
class RunWriter {
 public:
  explicit RunWriter(ByteWriter& out) : out_(out) {}

  // Skips have no colour; passing 0 each time lets neighbouring ones join.
  void Skip() { Extend(kSkipRun, 0); }
  void SingleColour(u16 colour) { Extend(kSingleColourRun, colour); }

  // Does nothing when no run is pending, so it may be called at any time. Nothing else writes the
  // last run: a caller that doesn't close loses it.
  void Close() {
    if (length_ == 0) return;
    out_.Big<u8>(kind_ | (length_ - 1));
    if (kind_ == kSingleColourRun) out_.Big(colour_);
    length_ = 0;
  }

 private:
  void Extend(u8 kind, u16 colour) {
    // Close writes the old kind and colour, so it must come before they are replaced. A run at its
    // greatest length is closed even if the next block matches.
    if (kind != kind_ || colour != colour_ || length_ == kLongestRun) Close();
    kind_ = kind;
    colour_ = colour;
    ++length_;
  }

  ByteWriter& out_;
  u8 kind_ = kSkipRun;
  u16 colour_ = 0;
  int length_ = 0;
};

// 65536 / n, by which the mean of n pixels is found without a division.
constexpr std::array<u16, 16> kReciprocal = [] {
  std::array<u16, 16> table{};
  // 65536 / 1 doesn't fit and is stored as 65535; with the rounding in groupMean a single pixel
  // still gets its own value back. Entry 0 is not used, as neither group in FindEnds is empty.
  for (int n = 1; n < 16; ++n) table[n] = static_cast<u16>(std::min(65536 / n, 65535));
  return table;
}();

template <class Function>
constexpr Colour Combine(Colour a, Colour b, Function function) {
  return {static_cast<i16>(function(a.red, b.red)), static_cast<i16>(function(a.green, b.green)),
          static_cast<i16>(function(a.blue, b.blue))};
}

constexpr Colour Average(Colour a, Colour b) {
  return Combine(a, b, [](int x, int y) { return (x + y + 1) >> 1; });
}

// Weighs the nearer colour three to one and rounds: between 0 and 248 the results are 62 and 186.
constexpr Colour Quarter(Colour near, Colour far) {
  return Combine(near, far, [](int x, int y) { return (3 * x + y + 2) >> 2; });
}

// The order of the arguments matters: from 8 to 0 and from 0 to 8 the distances are 8 and 7.
constexpr int Distance(Colour a, Colour b) {
  return Magnitude(a.red - b.red) + Magnitude(a.green - b.green) + Magnitude(a.blue - b.blue);
}

// The colours between which the block's other two lie; both the same for a block of one colour.
struct Ends {
  Colour low, high;
  bool exact;  // the lumas lie on the palette's steps, so that nothing needs to be measured
};

// Splits the pixels at the mean luma into a dark and a light group and derives one end from each.
// Where all lumas are nearly the same, or the ends come out close enough, both ends are one
// colour.
Ends FindEnds(const Block& block, const Plane& luma, i16 mergeDistance) {
  // The pixel's number below its luma lets one minimum and one maximum find the extreme pixels:
  // the last of the darkest and the first of the brightest.
  i16 least = INT16_MAX, greatest = 0;
  Colour sum{};
  for (int i = 0; i < 16; ++i) {
    // With pixels 2 and 9 equally dark at luma 0, the keys are 13 and 6; the minimum, 6, gives
    // back pixel 15 - 6 = 9. The greatest key is 16 x 1785 + 15 = 28575, which fits.
    const i16 key = luma[i] << 4 | (15 - i);
    least = std::min(least, key);
    greatest = std::max(greatest, key);
    sum.red += block.red[i];
    sum.green += block.green[i];
    sum.blue += block.blue[i];
  }
  const Colour darkest = block.At(15 - (least & 15)), brightest = block.At(15 - (greatest & 15));
  least >>= 4;
  greatest >>= 4;
  // Luma is linear, so the luma of the sums is the sum of the lumas, and the shift divides by 16.
  const i16 mean = Luma(sum) >> 4;
  // No pixel is below the mean, which is rounded down. One pixel of blue 8 in a black block has a
  // mean of 8 >> 4 = 0, and the whole block takes the brightest colour. Past this point there is
  // at least one pixel in each group.
  if (least >= mean) return {brightest, brightest, true};

  i16 lowCount = 0, greatestLow = 0, leastHigh = INT16_MAX;
  Colour lowSum{};
  for (int i = 0; i < 16; ++i) {
    // A mask with all bits set for pixels of the low group. It clears high pixels from the sums
    // and the maximum, and lifts low ones to INT16_MAX so that they can't win the minimum.
    const i16 low = luma[i] < mean ? -1 : 0;
    lowCount -= low;
    greatestLow = std::max<i16>(greatestLow, luma[i] & low);
    leastHigh = std::min<i16>(leastHigh, luma[i] | (low & INT16_MAX));
    lowSum.red += block.red[i] & low;
    lowSum.green += block.green[i] & low;
    lowSum.blue += block.blue[i] & low;
  }
  const int gap = leastHigh - greatestLow, spread = greatest - least;
  // The gap between the groups is compared with all, a quarter, half and three quarters of the
  // spread, each rounded down: for a spread of 1785 these are 446, 892 and 1338. A block with just
  // two lumas matches the first.
  if (gap == spread || gap == spread >> 2 || gap == spread >> 1 ||
      gap == (spread >> 1) + (spread >> 2))
    return {darkest, brightest, true};

  const auto groupMean = [](Colour groupSum, int count) {
    return Combine(groupSum, {},
                   [=](int x, int) { return (x * kReciprocal[count] + 32768) >> 16; });
  };
  const Colour highSum = Combine(sum, lowSum, std::minus());
  // Each end lies halfway between its group's mean and its extreme pixel: a mean of 40 and a
  // darkest of 20 give 30.
  const Colour low = Average(groupMean(lowSum, lowCount), darkest);
  const Colour high = Average(groupMean(highSum, 16 - lowCount), brightest);
  if (mergeDistance > 1 && Distance(low, high) < mergeDistance) {
    const Colour merged = Average(low, high);
    return {merged, merged, true};
  }
  return {low, high, false};
}

// The palette is taken to lie at 0, 1/4, 3/4 and 1 between the ends, so the borders halfway
// between its colours are at 1/8, 1/2 and 7/8. For lumas 0 and 1785 they are 223, 893 and 1562. A
// luma on a border takes the lower index; 0 is the low end and 3 the high one.
Plane ChooseIndices(const Plane& luma, const Ends& ends) {
  const int low = Luma(ends.low), high = Luma(ends.high);
  const i16 middle = static_cast<i16>((low + high + 1) >> 1);
  const i16 lowQuarter = static_cast<i16>((3 * low + middle + 2) >> 2);
  const i16 highQuarter = static_cast<i16>((3 * high + middle + 2) >> 2);
  Plane indices;
  for (int i = 0; i < 16; ++i) {
    const i16 upper = luma[i] > middle ? 2 : 0;
    indices[i] = upper + (luma[i] > (upper ? highQuarter : lowQuarter) ? 1 : 0);
  }
  return indices;
}

void WriteSixteenColours(const Block& block, ByteWriter& out) {
  const std::span<u8> to = out.Reserve(kLargestBlockBytes);
  if (to.empty()) return;
  // Pack leaves every top bit clear; in the first and third byte that marks the block as sixteen
  // colours.
  for (int i = 0; i < 16; ++i) StoreBig(&to[2 * i], Pack(block.At(i)));
}

// Eight indices of two bits each, the first on top.
u16 PackIndices(const i16* indices) {
  static constexpr std::array<u16, 8> kPlace{1 << 14, 1 << 12, 1 << 10, 1 << 8,
                                             1 << 6,  1 << 4,  1 << 2,  1};
  u16 word = 0;
  // The places don't overlap, so adding works like setting bits: 0, 0, 0, 0, 3, 3, 3, 3 gives
  // 0x00FF.
  for (int i = 0; i < 8; ++i) word += static_cast<u16>(indices[i]) * kPlace[i];
  return word;
}

// True when the palette misses the block by more than the limit.
bool Misses(const Block& block, const Plane& indices, Ends ends, i16 limit) {
  const Colour lowQuarter = Quarter(ends.low, ends.high),
               highQuarter = Quarter(ends.high, ends.low);
  // Bit 1 of the index picks the half of the palette and bit 0 the colour within it.
  const auto pick = [&](i16 index, i16 Colour::*component) -> i16 {
    const i16 lower = index & 1 ? lowQuarter.*component : ends.low.*component;
    const i16 upper = index & 1 ? ends.high.*component : highQuarter.*component;
    return index & 2 ? upper : lower;
  };
  i16 greatest = 0, total = 0;
  for (int i = 0; i < 16; ++i) {
    const i16 error = Magnitude(block.red[i] - pick(indices[i], &Colour::red)) +
                      Magnitude(block.green[i] - pick(indices[i], &Colour::green)) +
                      Magnitude(block.blue[i] - pick(indices[i], &Colour::blue));
    greatest = std::max(greatest, error);
    total += error;
  }
  // Many small errors count as well as one large one: at a limit of 54 a pixel may miss by 54, but
  // the block by no more than 324 in all.
  return greatest > limit || total > 6 * limit;
}

void EncodeBlock(const Block& block, SpatialLimits limits, RunWriter& runs, ByteWriter& out) {
  Plane luma;
  for (int i = 0; i < 16; ++i) luma[i] = Luma(block.red[i], block.green[i], block.blue[i]);
  const Ends ends = FindEnds(block, luma, limits.mergeDistance);
  const u16 low = Pack(ends.low), high = Pack(ends.high);
  // Compared after packing, so ends that differ only in bits the format drops, such as 250 and
  // 255, also make a single colour and can join a run.
  if (low == high) return runs.SingleColour(low);

  // The pending run belongs to earlier blocks and has to be written before this one.
  runs.Close();
  const Plane indices = ChooseIndices(luma, ends);
  if (limits.errorLimit != 255 && !ends.exact && Misses(block, indices, ends, limits.errorLimit))
    return WriteSixteenColours(block, out);
  // The high colour goes first, as index 3 stands for it. Its clear top bit shows that no run byte
  // stands here, and the set one in the low colour announces four colours.
  out.Big(high);
  out.Big<u16>(low | 0x8000);
  out.Big(PackIndices(&indices[0]));
  out.Big(PackIndices(&indices[8]));
}

template <class Source>
void KeepBlock(Pixels from, const Strip& strip, int x, int y) {
  for (int row = 0; row < 4; ++row)
    std::memcpy(strip.lastCoded + (std::ptrdiff_t{y + row} * strip.width + x) * Source::kPixelBytes,
                from.first + row * from.rowBytes, 4 * Source::kPixelBytes);
}

template <class Source>
int EncodeBlocks(const Strip& strip, SpatialLimits limits, i16 changeLimit, ByteWriter& out) {
  RunWriter runs(out);
  int skipped = 0;
  for (int y = 0; y < strip.rows; y += 4) {
    const auto at = [y](Pixels pixels, int x) {
      return Pixels{pixels.first + y * pixels.rowBytes + x * Source::kPixelBytes, pixels.rowBytes};
    };
    for (int x = 0; x < strip.width; x += 4) {
      const Block block = Source::Load(at(strip.source, x));
      // Without a previous frame the test stops at the null pointer, before anything is loaded
      // from it.
      const bool skip = strip.previous.first &&
                        IsUnchanged(block, Source::Load(at(strip.previous, x)), changeLimit);
      if (strip.lastCoded)
        KeepBlock<Source>(at(skip ? strip.previous : strip.source, x), strip, x, y);
      if (skip) {
        runs.Skip();
        ++skipped;
      } else {
        EncodeBlock(block, limits, runs, out);
      }
    }
    // Runs don't continue into the next block row.
    runs.Close();
  }
  return skipped;
}

}  // namespace

SpatialLimits SpatialThresholds(u32 spatialQuality) {
  const i16 asked = static_cast<i16>(spatialQuality);
  // Quality is first lowered by about 15 percent: 1024 becomes 1024 - 154 = 870, and the error
  // limit is (153 x 105 >> 9) + 23 = 54. Up to 512 after that only merging varies, above it only
  // the error limit.
  const i16 quality = static_cast<i16>(asked - ((asked * 77) >> 9));
  if (quality <= 512) return {static_cast<i16>((((512 - quality) * 149) >> 9) + 1), 255};
  return {1, static_cast<i16>((((1023 - quality) * 105) >> 9) + 23)};
}

// Unlike the spatial quality, this one is used as it is. At 1024 the product is -24, which shifts
// down to -1 and gives 14, one below the result for 1023.
i16 TemporalThreshold(u32 temporalQuality) {
  const i16 quality = static_cast<i16>(temporalQuality);
  return static_cast<i16>(quality <= 512 ? (((512 - quality) * 31) >> 9) + 39
                                         : (((1023 - quality) * 24) >> 9) + 15);
}

int EncodeBlocks16(const Strip& strip, SpatialLimits limits, i16 changeLimit, ByteWriter& out) {
  return EncodeBlocks<Source16>(strip, limits, changeLimit, out);
}

int EncodeBlocks32(const Strip& strip, SpatialLimits limits, i16 changeLimit, ByteWriter& out) {
  return EncodeBlocks<Source32>(strip, limits, changeLimit, out);
}

}  // namespace rpza
