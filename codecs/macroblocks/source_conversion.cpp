/*
 * Turns packed RGB or 4:2:2 pixels into planes of luma and half-size chroma, two source rows at a
 * time. ConvertSource hands each pair of rows to ConvertRows, which picks the code for the format:
 * RGB is first split into its colours and then weighed, while YUV has its luma copied and its
 * chroma filtered. What remains of the last macroblocks is then padded with gray.
 */
#include "codecs/macroblocks/source_conversion.h"

#include <algorithm>

#include "support/avx2.h"

namespace macroblocks {
namespace {

// Two rows of the source, and where they go.
struct RowPair {
  // Both are the same row at the end of an odd height.
  const u8* source[2];
  u8 *luma[2], *cb, *cr;
  int width;
};

// The weights in 16 bits. For every sample, and every sum of four, the product's upper half equals
// the truncated product with the decimal weight.
constexpr u16 kRedInLuma = 19594, kGreenInLuma = 38467, kBlueInLuma = 7471;  // .299 .587 .114
constexpr u16 kRedInCb = 11056, kGreenInCb = 21712;                          // .1687 .3313
constexpr u16 kGreenInCr = 27440, kBlueInCr = 5328;                          // .4187 .0813

u16 Weigh(u16 value, u16 weight) { return static_cast<u16>(u32{value} * weight >> 16); }

// Of sums over four pixels.
u8 Chroma(u16 own, u16 others) {
  // Needs no clipping: with sums up to 1020 the result goes from (0 - 509 + 513) >> 2 = 1 to (510
  // + 513) >> 2 = 255.
  return static_cast<u8>(static_cast<u16>(own / 2 - others + 4 * kGray + 1) >> 2);
}

// A piece of a row with its colours apart, which makes all that follows plain vector work.
struct Colours {
  // Must be even, so that no pair of pixels is split between two pieces.
  static constexpr int kRoom = 512;

  u8 red[kRoom], green[kRoom], blue[kRoom];
};

template <SourceFormat Format>
void Separate(const u8* __restrict row, int width, Colours& __restrict colours) {
  const auto put = [&](int x, Rgb pixel) {
    colours.red[x] = pixel.red;
    colours.green[x] = pixel.green;
    colours.blue[x] = pixel.blue;
  };
  for (int x = 0; x < width; ++x) put(x, RgbAt<Format>(row, x));
  // Doubles an odd last pixel to complete its pair. An odd width is below kRoom, so there is space
  // for it.
  if (width % 2 != 0) put(width, RgbAt<Format>(row, width - 1));
}

void StoreLuma(const Colours& colours, int pairs, u8* __restrict luma) {
  // Each product is truncated by itself, so white becomes 76 + 149 + 29 = 254. For an odd width
  // this writes one sample more than the source has.
  for (int x = 0; x < 2 * pairs; ++x)
    luma[x] =
        static_cast<u8>(Weigh(colours.red[x], kRedInLuma) + Weigh(colours.green[x], kGreenInLuma) +
                        Weigh(colours.blue[x], kBlueInLuma));
}

u16 SumOfFour(const u8* upper, const u8* lower, int pair) {
  // Loads both pixels of a pair as one number. Their bytes are added up, so which comes first does
  // not matter.
  const u16 a = LoadLittle<u16>(upper + 2 * pair), b = LoadLittle<u16>(lower + 2 * pair);
  return static_cast<u16>((a & 0xFF) + (a >> 8) + (b & 0xFF) + (b >> 8));
}

void StoreChroma(const Colours& upper, const Colours& lower, int pairs, u8* __restrict cb,
                 u8* __restrict cr) {
  // Weighs the sums rather than the single pixels, so that truncation happens once per colour and
  // not four times.
  for (int x = 0; x < pairs; ++x) {
    const u16 red = SumOfFour(upper.red, lower.red, x);
    const u16 green = SumOfFour(upper.green, lower.green, x);
    const u16 blue = SumOfFour(upper.blue, lower.blue, x);
    cb[x] = Chroma(blue, Weigh(red, kRedInCb) + Weigh(green, kGreenInCb));
    cr[x] = Chroma(red, Weigh(green, kGreenInCr) + Weigh(blue, kBlueInCr));
  }
}

template <SourceFormat Format>
void ConvertRgb(const RowPair& rows) {
  for (int x = 0; x < rows.width; x += Colours::kRoom) {
    const int width = std::min(rows.width - x, Colours::kRoom), pairs = (width + 1) / 2;
    Colours colours[2];
    for (int i = 0; i < 2; ++i) {
      Separate<Format>(rows.source[i] + BytesOfRow(Format, x), width, colours[i]);
      StoreLuma(colours[i], pairs, rows.luma[i] + x);
    }
    StoreChroma(colours[0], colours[1], pairs, rows.cb + x / 2, rows.cr + x / 2);
  }
}

void CopyLuma(const u8* __restrict row, int width, u8* __restrict luma) {
  // Luma is the first byte of each pixel's two.
  for (int x = 0; x < width; ++x) luma[x] = row[2 * x];
  if (width % 2 != 0) luma[width] = luma[width - 1];
}

// 4:2:2 has its chroma on the first pixel of a pair, 4:2:0 between the two: a quarter of the way to
// the next pair.
template <int Byte, u8 Sign>
void FilterChroma(const u8* upper, const u8* lower, int pairs, u8* __restrict chroma) {
  // Adds the two rows, which halves the height. A Sign of 0x80 flips the top bit and so turns
  // signed chroma into unsigned.
  const auto sum = [&](int x) {
    return static_cast<u16>((upper[4 * x + Byte] ^ Sign) + (lower[4 * x + Byte] ^ Sign));
  };
  // From 100 in both rows to 108 in the next pair: (3 x 200 + 216 + 4) >> 3 = 102.
  for (int x = 0; x < pairs - 1; ++x)
    chroma[x] = static_cast<u8>(static_cast<u16>(3 * sum(x) + sum(x + 1) + 4) >> 3);
  // The last pair has no next one, so it is just the rounded mean of its two rows.
  chroma[pairs - 1] = static_cast<u8>((sum(pairs - 1) + 1) >> 1);
}

template <u8 Sign>
void ConvertYuv(const RowPair& rows) {
  // An odd width still has its last pair read in full, so source rows must hold whole pairs of
  // four bytes.
  const int pairs = (rows.width + 1) / 2;
  for (int i = 0; i < 2; ++i) CopyLuma(rows.source[i], rows.width, rows.luma[i]);
  FilterChroma<1, Sign>(rows.source[0], rows.source[1], pairs, rows.cb);
  FilterChroma<3, Sign>(rows.source[0], rows.source[1], pairs, rows.cr);
}

void ConvertRows(SourceFormat format, const RowPair& rows) {
  // Chosen once per pair of rows, which keeps the format out of the inner loops.
  switch (format) {
    case SourceFormat::kArgb:
      return ConvertRgb<SourceFormat::kArgb>(rows);
    case SourceFormat::kRgb:
      return ConvertRgb<SourceFormat::kRgb>(rows);
    case SourceFormat::kRgb555:
      return ConvertRgb<SourceFormat::kRgb555>(rows);
    case SourceFormat::kYuvs:
      return ConvertYuv<0>(rows);
    case SourceFormat::kYuvu:
      return ConvertYuv<0x80>(rows);
  }
}

void PadWithGray(Samples plane, int width, int height, int unit) {
  // The distance to the next multiple of unit, which must be a power of two: for a width of 38 and
  // a unit of 16 it is 10. The strip below also covers the corner.
  const int right = -width & (unit - 1), below = -height & (unit - 1);
  if (right > 0) Fill(plane.At(width, 0), right, height, kGray);
  if (below > 0) Fill(plane.At(0, height), width + right, below, kGray);
}

}  // namespace

void ConvertSource(const SourcePixels& source, const Picture& picture) {
  const int width = std::min(source.width, picture.luma.width);
  const int height = std::min(source.height, picture.luma.height);
  for (int y = 0; y < height; y += 2)
    RunVectorized([](SourceFormat format, RowPair rows) { ConvertRows(format, rows); },
                  source.format,
                  RowPair{{source.bytes.Row(y), source.bytes.Row(std::min(y + 1, height - 1))},
                          {picture.luma.Row(y), picture.luma.Row(y + 1)},
                          picture.cb.Row(y / 2),
                          picture.cr.Row(y / 2),
                          width});

  const int chromaWidth = (width + 1) / 2, chromaHeight = (height + 1) / 2;
  // Doubling the chroma size rounds up to even, so the repeated last column and row of an odd
  // source are kept: a width of 37 is padded from 38 on.
  PadWithGray(picture.luma, 2 * chromaWidth, 2 * chromaHeight, kMacroblockSize);
  PadWithGray(picture.cb, chromaWidth, chromaHeight, kBlockSize);
  PadWithGray(picture.cr, chromaWidth, chromaHeight, kBlockSize);
}

void ConvertSourceOnBlack(const SourcePixels& source, const Picture& picture) {
  if (source.width < picture.luma.width || source.height < picture.luma.height) {
    // Has to come before the conversion, which then overwrites the macroblocks that the source
    // covers.
    Fill(picture.luma, picture.luma.width, picture.luma.height, 1);
    for (const Plane& chroma : {picture.cb, picture.cr})
      Fill(chroma, chroma.width, chroma.height, kGray);
  }
  ConvertSource(source, picture);
}

}  // namespace macroblocks
