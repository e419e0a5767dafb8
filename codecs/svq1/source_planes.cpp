/*
 * Turns an RGB or packed YUV picture into a luma plane and two chroma planes at a quarter of its
 * width and height. ConvertSource picks the instance of Convert for the pixel format, so the inner
 * loops need not test it. Luma is made row by row and chroma block by block, after which the last
 * samples are repeated outward. RGB passes through fixed-point weights; YUV samples are copied or
 * averaged. The source must be at least 1 x 1, since its size can become a divisor.
 */
#include "codecs/svq1/source_planes.h"

#include <algorithm>

#include "support/avx2.h"

namespace svq1 {
namespace {

using namespace macroblocks;

constexpr int kNoColour = 128;

// A weight in 256ths. With 16 more bits, rounded up, its product with every sample is the exact
// one, cut toward 0.
class Weight {
 public:
  // The added 1 makes up for what the cast cuts off; without it a whole product could come out one
  // too low. For 76.544 the factor is 5016388, and a sample of 255 gives 19518, the whole part of
  // 19518.72. Products fit 32 bits for weights up to 256.
  consteval Weight(f64 weight)
      : isNegative_(weight < 0),
        factor_(static_cast<u32>((isNegative_ ? -weight : weight) * 65536) + 1) {}

  int Of(u32 sample) const {
    // The sign is put back after the shift, because shifting a negative number would round down
    // instead of toward 0.
    const int size = static_cast<int>(sample * factor_ >> 16);
    return isNegative_ ? -size : size;
  }

 private:
  bool isNegative_;
  u32 factor_;
};

struct Mix {
  Weight red, green, blue;

  int Of(Rgb colour) const {
    // This shift does round down: a red of 255 alone gives -11032 for Cb, which becomes -44, and
    // 84 once kNoColour is added.
    return (red.Of(colour.red) + green.Of(colour.green) + blue.Of(colour.blue)) >> 8;
  }
};

constexpr Mix kLumaMix{76.544, 150.272, 29.312};
// The weights of each mix add up to 0, so a grey comes out at exactly kNoColour.
constexpr Mix kCbMix{-43.264, -84.736, 128.0}, kCrMix{128.0, -107.1104, -20.8896};

struct Chroma {
  int cb, cr;
};

template <SourceFormat Format>
void ConvertLuma(const u8* __restrict row, int width, u8* __restrict luma) {
  for (int x = 0; x < width; ++x)
    if constexpr (IsYuv(Format))
      luma[x] = row[2 * x];
    else
      luma[x] = static_cast<u8>(kLumaMix.Of(RgbAt<Format>(row, x)));
}

template <SourceFormat Format>
Chroma ChromaOfRgb(ConstSamples block, int width, int height) {
  int red = 0, green = 0, blue = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const Rgb pixel = RgbAt<Format>(block.Row(y), x);
      red += pixel.red, green += pixel.green, blue += pixel.blue;
    }
  const auto meanOf = [&](int sum) { return static_cast<u8>(sum / (width * height)); };
  const Rgb mean{meanOf(red), meanOf(green), meanOf(blue)};
  return {kCbMix.Of(mean) + kNoColour, kCrMix.Of(mean) + kNoColour};
}

template <SourceFormat Format>
Chroma ChromaOfYuv(ConstSamples block, int width, int height) {
  // The chroma bytes of kYuvu are signed; flipping the top bit moves them to the range centred on
  // 128.
  constexpr int kSign = Format == SourceFormat::kYuvu ? kNoColour : 0;
  // Two neighbouring pixels share one Cb and one Cr, so an odd width still reads its last pair
  // whole.
  const int pairs = (width + 1) / 2, count = pairs * height;
  // Starting from half the divisor rounds the mean to the nearest value.
  int cb = count / 2, cr = count / 2;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < pairs; ++x)
      cb += block.Row(y)[4 * x + 1] ^ kSign, cr += block.Row(y)[4 * x + 3] ^ kSign;
  return {cb / count, cr / count};
}

template <SourceFormat Format>
[[gnu::always_inline]] inline void ConvertChroma(const SourcePixels& source, int blockWidth,
                                                 int blockHeight, const Plane& cb,
                                                 const Plane& cr) {
  // Pixels beyond the last whole block do not count: a 5 x 5 source has a single 4 x 4 block. A
  // block narrower or lower than kChromaStep is the only one in its direction, so the fixed steps
  // below still hold.
  const int columns = source.width / blockWidth, rows = source.height / blockHeight;
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < columns; ++x) {
      const ConstSamples block =
          source.bytes.At(BytesOfRow(Format, kChromaStep * x), kChromaStep * y);
      Chroma chroma;
      if constexpr (IsYuv(Format))
        chroma = ChromaOfYuv<Format>(block, blockWidth, blockHeight);
      else
        chroma = ChromaOfRgb<Format>(block, blockWidth, blockHeight);
      cb.Row(y)[x] = static_cast<u8>(chroma.cb);
      cr.Row(y)[x] = static_cast<u8>(chroma.cr);
    }
  for (const Plane& plane : {cb, cr}) RepeatEdges(plane, columns, rows);
}

template <SourceFormat Format>
void Convert(const SourcePixels& source, const Plane& luma, const Plane& cb, const Plane& cr) {
  for (int y = 0; y < source.height; ++y)
    RunVectorized([](auto... arguments) { ConvertLuma<Format>(arguments...); }, source.bytes.Row(y),
                  source.width, luma.Row(y));
  RepeatEdges(luma, source.width, source.height);

  // The usual case stands apart so that its loops and divisors are constants.
  if (std::min(source.width, source.height) >= kChromaStep)
    ConvertChroma<Format>(source, kChromaStep, kChromaStep, cb, cr);
  else
    ConvertChroma<Format>(source, std::min(source.width, kChromaStep),
                          std::min(source.height, kChromaStep), cb, cr);
}

}  // namespace

void ConvertSource(const SourcePixels& source, const Plane& luma, const Plane& cb,
                   const Plane& cr) {
  using enum SourceFormat;
  // Whatever is not one of the first three formats is read as kArgb, hence the ban on 16-bit RGB.
  const auto convert = source.format == kYuvs   ? Convert<kYuvs>
                       : source.format == kYuvu ? Convert<kYuvu>
                       : source.format == kRgb  ? Convert<kRgb>
                                                : Convert<kArgb>;
  convert(source, luma, cb, cr);
}

}  // namespace svq1
