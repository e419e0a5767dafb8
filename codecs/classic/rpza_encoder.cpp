/*
 * Encodes strips of 16-bit or 32-bit pixels as the elements of block rows, without the frame
 * header. Each 4x4 block is loaded into planes of red, green and blue; if it is close enough to
 * the previous picture it is skipped, otherwise EncodeBlock tries a single colour, then four
 * colours, then sixteen. Skips and single colours gather in a RunWriter, which shares the output
 * with the blocks written directly and so must be closed before any of those.
 */
#include "codecs/classic/rpza_encoder.h"

#include <algorithm>
#include <array>

#include "codecs/classic/rpza_bitstream.h"

namespace rpza {
namespace {

// One value for each pixel of a block, in raster order. All arithmetic fits 16 bits, so that the
// compiler turns the loops over a block into vector code.
using Plane = std::array<i16, 16>;

// Components run from 0 to 255, but the type also holds sums over a block, at most 16 x 255 =
// 4080.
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

// Keeps the top five bits of each component and leaves bit 15 clear. The block elements depend on
// that: a first byte below 0x80 is what marks a single block.
constexpr u16 Pack(Colour c) {
  return static_cast<u16>((c.red & 0xF8) << 7 | (c.green & 0xF8) << 2 | c.blue >> 3);
}

struct Source16 {
  static constexpr int kPixelBytes = 2;

  static Block Load(Pixels from) {
    Block block;
    for (int row = 0; row < 4; ++row) {
      for (int column = 0; column < 4; ++column) {
        const u16 word = LoadBig<u16>(from.first + row * from.rowBytes + column * 2);
        // The five bits land at the top of the byte and the low three stay zero, so full red loads
        // as 248.
        block.red[row * 4 + column] = word >> 7 & 0xF8;
        block.green[row * 4 + column] = word >> 2 & 0xF8;
        block.blue[row * 4 + column] = word << 3 & 0xF8;
      }
    }
    return block;
  }
};

struct Source32 {
  static constexpr int kPixelBytes = 4;

  static Block Load(Pixels from) {
    Block block;
    for (int row = 0; row < 4; ++row) {
      for (int column = 0; column < 4; ++column) {
        // Read this way, the first byte in memory is the lowest of the word; it is left out, and
        // red, green and blue follow it.
        const u32 pixel = LoadLittle<u32>(from.first + row * from.rowBytes + column * 4);
        block.red[row * 4 + column] = pixel >> 8 & 0xFF;
        block.green[row * 4 + column] = pixel >> 16 & 0xFF;
        block.blue[row * 4 + column] = pixel >> 24;
      }
    }
    return block;
  }
};

bool IsUnchanged(const Block& block, const Block& previous, i16 limit) {
  i16 greatest = 0;
  for (int i = 0; i < 16; ++i) {
    const i16 difference = Magnitude(block.red[i] - previous.red[i]) +
                           Magnitude(block.green[i] - previous.green[i]) +
                           Magnitude(block.blue[i] - previous.blue[i]);
    // The worst pixel decides, so one changed pixel is enough to have the block encoded again.
    greatest = std::max(greatest, difference);
  }
  return greatest <= limit;
}

// Gathers neighbouring blocks of one kind into one element.
class RunWriter {
 public:
  explicit RunWriter(ByteWriter& out) : out_(out) {}

  void Skip() { Extend(kSkipRun, 0); }
  void SingleColour(u16 colour) { Extend(kSingleColourRun, colour); }

  // Does nothing when no run is pending, so it may be called at any time. The longest run of 32 is
  // stored as 31, which just fits the five low bits.
  void Close() {
    if (length_ == 0) return;
    out_.Big<u8>(kind_ | (length_ - 1));
    if (kind_ == kSingleColourRun) out_.Big(colour_);
    length_ = 0;
  }

 private:
  void Extend(u8 kind, u16 colour) {
    // Skips pass colour 0, so they always match one another. A 33rd equal block begins a new
    // element.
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
  // For n = 1 the quotient 65536 does not fit a u16; with 65535, Mean still gives back every
  // component, since the added half absorbs the loss.
  for (int n = 1; n < 16; ++n) table[n] = static_cast<u16>(std::min(65536 / n, 65535));
  return table;
}();

constexpr i16 Mean(i16 sum, int count) {
  // A sum of 300 over 3 pixels gives 300 x 21845 + 32768, which shifts down to 100. The count has
  // to be 1 to 15.
  return static_cast<i16>((sum * kReciprocal[count] + 32768) >> 16);
}

constexpr Colour Average(Colour a, Colour b) {
  return {static_cast<i16>((a.red + b.red + 1) >> 1),
          static_cast<i16>((a.green + b.green + 1) >> 1),
          static_cast<i16>((a.blue + b.blue + 1) >> 1)};
}

// A quarter of the way from a to b.
constexpr Colour Quarter(Colour a, Colour b) {
  return {static_cast<i16>((3 * a.red + b.red + 2) >> 2),
          static_cast<i16>((3 * a.green + b.green + 2) >> 2),
          static_cast<i16>((3 * a.blue + b.blue + 2) >> 2)};
}

constexpr int Distance(Colour a, Colour b) {
  return Magnitude(a.red - b.red) + Magnitude(a.green - b.green) + Magnitude(a.blue - b.blue);
}

struct Ends {
  Colour low, high;
  bool exact;  // every pixel's luma lies on a step of the palette
};

struct Split {
  int darkest, brightest;
  i16 mean;
  i16 least, greatest;  // luma of the whole block
  i16 greatestOfLow, leastOfHigh;
};

void WriteSixteenColours(const Block& block, ByteWriter& out) {
  // The element is written whole or not at all. Its second word has bit 15 clear as well, which
  // tells sixteen colours from four.
  const std::span<u8> to = out.Reserve(kLargestBlockBytes);
  if (to.empty()) return;
  for (int i = 0; i < 16; ++i) StoreBig(&to[2 * i], Pack(block.At(i)));
}

// Eight indices of two bits each, the first on top.
u16 PackIndices(const i16* indices) {
  static constexpr std::array<u16, 8> kPlace{1 << 14, 1 << 12, 1 << 10, 1 << 8,
                                             1 << 6,  1 << 4,  1 << 2,  1};
  u16 word = 0;
  // Each index is 0 to 3, so the products share no bits and the sum acts as an OR: a first index
  // of 3 adds 0xC000.
  for (int i = 0; i < 8; ++i) word += static_cast<u16>(indices[i]) * kPlace[i];
  return word;
}

// True when the palette misses the block by more than the limit.
bool Misses(const Block& block, const Plane& indices, Ends ends, i16 limit) {
  const Colour lowQuarter = Quarter(ends.low, ends.high),
               highQuarter = Quarter(ends.high, ends.low);
  // Bit 1 chooses the upper half of the palette and bit 0 the step within it: 0 is low, 1 the low
  // quarter, 2 the high quarter and 3 high.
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
  // A single bad pixel is enough, and so is a moderate error throughout: with a limit of 54 the
  // sixteen errors may add up to 324.
  return greatest > limit || total > 6 * limit;
}

void EncodeBlock(const Block& block, SpatialLimits limits, RunWriter& runs, ByteWriter& out) {
  Plane luma;
  for (int i = 0; i < 16; ++i) luma[i] = Luma(block.red[i], block.green[i], block.blue[i]);

  // The pixel's number below its luma lets one minimum and one maximum find the extreme pixels:
  // the last of the darkest and the first of the brightest.
  i16 least = INT16_MAX, greatest = 0;
  Colour sums{};
  for (int i = 0; i < 16; ++i) {
    // Pixel 3 with a luma of 100 has the key 1612, whose low four bits, 12, lead back to 15 - 12 =
    // 3. The greatest key, 1785 x 16 + 15 = 28575, fits an i16.
    const i16 key = luma[i] << 4 | (15 - i);
    least = std::min(least, key);
    greatest = std::max(greatest, key);
    sums.red += block.red[i];
    sums.green += block.green[i];
    sums.blue += block.blue[i];
  }
  const i16 mean = Luma(sums) >> 4;
  const Colour darkest = block.At(15 - (least & 15)), brightest = block.At(15 - (greatest & 15));
  least >>= 4;
  greatest >>= 4;
  // The mean is rounded down, so this also takes blocks that are nearly even: fifteen lumas of 700
  // and one of 715 have a mean of 700. Past this line at least one pixel lies below the mean and
  // at least one does not, which keeps both counts within the reciprocal table.
  if (least >= mean) return runs.SingleColour(Pack(brightest));

  i16 lowCount = 0, greatestLow = 0, leastHigh = INT16_MAX;
  Colour lowSum{};
  for (int i = 0; i < 16; ++i) {
    // A mask of all ones for pixels below the mean. It adds 1 to the count, lets only dark pixels
    // into the sums and lifts them to INT16_MAX where the least bright luma is sought.
    const i16 low = luma[i] < mean ? -1 : 0;
    lowCount -= low;
    greatestLow = std::max<i16>(greatestLow, luma[i] & low);
    leastHigh = std::min<i16>(leastHigh, luma[i] | (low & INT16_MAX));
    lowSum.red += block.red[i] & low;
    lowSum.green += block.green[i] & low;
    lowSum.blue += block.blue[i] & low;
  }

  const i16 gap = leastHigh - greatestLow, spread = greatest - least;
  Ends ends{darkest, brightest, true};
  // Looks only at the gap between the dark and the bright group. For a spread of 100, gaps of 25,
  // 50, 75 and 100 keep the extreme pixels as ends and bypass both the merging and the error
  // check.
  if (gap != spread && gap != spread >> 2 && gap != spread >> 1 &&
      gap != (spread >> 1) + (spread >> 2)) {
    const auto mean = [](Colour sum, int count) {
      return Colour{Mean(sum.red, count), Mean(sum.green, count), Mean(sum.blue, count)};
    };
    const Colour highSum{static_cast<i16>(sums.red - lowSum.red),
                         static_cast<i16>(sums.green - lowSum.green),
                         static_cast<i16>(sums.blue - lowSum.blue)};
    // Each end lies halfway between its group's mean and its extreme pixel, so one outlier does
    // not set the palette alone.
    ends = {Average(mean(lowSum, lowCount), darkest),
            Average(mean(highSum, 16 - lowCount), brightest), false};
    if (limits.mergeDistance > 1 && Distance(ends.low, ends.high) < limits.mergeDistance)
      return runs.SingleColour(Pack(Average(ends.low, ends.high)));
  }
  const u16 low = Pack(ends.low), high = Pack(ends.high);
  // Ends that differ only in the bits lost by packing would give four equal colours; a run says
  // the same in fewer bytes.
  if (low == high) return runs.SingleColour(low);

  const int lumaLow = Luma(ends.low), lumaHigh = Luma(ends.high);
  const i16 middle = static_cast<i16>((lumaLow + lumaHigh + 1) >> 1);
  // The thresholds lie midway between palette steps. For lumas 0 and 800 the steps are 0, 200, 600
  // and 800, and the thresholds 100, 400 and 700.
  const i16 lowQuarter = static_cast<i16>((3 * lumaLow + middle + 2) >> 2);
  const i16 highQuarter = static_cast<i16>((3 * lumaHigh + middle + 2) >> 2);
  Plane indices;
  for (int i = 0; i < 16; ++i) {
    const i16 upper = luma[i] > middle ? 2 : 0;
    indices[i] = upper + (luma[i] > (upper ? highQuarter : lowQuarter) ? 1 : 0);
  }

  // The pending run covers earlier blocks, so it has to reach the output before this block's
  // bytes.
  runs.Close();
  // A limit of 255 turns the check off, and the block then stays at four colours.
  if (limits.errorLimit != 255 && !ends.exact && Misses(block, indices, ends, limits.errorLimit))
    return WriteSixteenColours(block, out);
  const std::span<u8> to = out.Reserve(8);
  if (to.empty()) return;
  // The brighter colour goes first, matching index 3, with bit 15 clear to mark a block; the
  // darker one carries bit 15 to announce indices.
  StoreBig(&to[0], high);
  StoreBig<u16>(&to[2], low | 0x8000);
  StoreBig(&to[4], PackIndices(&indices[0]));
  StoreBig(&to[6], PackIndices(&indices[8]));
}

// Returns how many blocks were skipped. Whole blocks are loaded even at the right and bottom
// edges, so the pixels must be readable up to the next multiple of four in both directions.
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
      // Without a previous picture nothing can be skipped, and every block is encoded.
      if (strip.previous.first &&
          IsUnchanged(block, Source::Load(at(strip.previous, x)), changeLimit)) {
        runs.Skip();
        ++skipped;
      } else {
        EncodeBlock(block, limits, runs, out);
      }
    }
    // No run crosses into the next row, so each row can be measured by itself.
    runs.Close();
  }
  return skipped;
}

}  // namespace

SpatialLimits SpatialThresholds(u32 spatialQuality) {
  const i16 asked = static_cast<i16>(spatialQuality);
  // Takes off about 15 percent: 1023 becomes 870. The lower range only merges colours and the
  // upper one only checks errors, never both. A quality of 0 gives 150 and 255, 512 gives 23 and
  // 255, and 1023 gives 1 and 54.
  const i16 quality = static_cast<i16>(asked - ((asked * 77) >> 9));
  if (quality <= 512) return {static_cast<i16>((((512 - quality) * 149) >> 9) + 1), 255};
  return {1, static_cast<i16>((((1023 - quality) * 105) >> 9) + 23)};
}

i16 TemporalThreshold(u32 temporalQuality) {
  const i16 quality = static_cast<i16>(temporalQuality);
  // The limit falls as quality rises: 70 at 0, 39 at 512, 38 at 513 and 15 at 1023.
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
