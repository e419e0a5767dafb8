#include "codecs/svq3/source_planes.h"

#include "codecs/macroblocks/source_conversion.h"
#include "support/avx2.h"

namespace svq3 {
namespace {

using namespace macroblocks;

// What each value of each colour adds to one plane, with 16 bits behind the point. Each term is cut
// on its own, so white is 254.
class Mix {
 public:
  constexpr Mix(int offset, f64 red, f64 green, f64 blue) {
    for (int i = 0; i < 256; ++i) {
      const auto term = [&](f64 weight) { return static_cast<i32>(weight * i * 65536); };
      red_[i] = offset * 65536 + term(red), green_[i] = term(green), blue_[i] = term(blue);
    }
  }

  u8 operator()(Rgb colour) const {
    return static_cast<u8>((red_[colour.red] + green_[colour.green] + blue_[colour.blue]) >> 16);
  }

 private:
  i32 red_[256] = {}, green_[256] = {}, blue_[256] = {};
};

constexpr Mix kLuma(0, 0.299, 0.587, 0.114);
constexpr Mix kCb(kGray, -0.169, -0.331, 0.5), kCr(kGray, 0.5, -0.419, -0.081);

Rgb Mean(Rgb a, Rgb b, Rgb c, Rgb d) {
  const auto mean = [&](u8 Rgb::*colour) {
    return static_cast<u8>((a.*colour + b.*colour + c.*colour + d.*colour) / 4);
  };
  return {mean(&Rgb::red), mean(&Rgb::green), mean(&Rgb::blue)};
}

// An odd last column or row has no part in chroma, unless it is the only one.
template <SourceFormat Format>
void ConvertRgb(SourcePixels source, Picture to) {
  const auto [format, bytes, width, height] = source;
  for (int y = 0; y < height; ++y) {
    u8* const luma = to.luma.Row(y);
    for (int x = 0; x < width; ++x) luma[x] = kLuma(RgbAt<Format>(bytes.Row(y), x));
  }
  const int chromaWidth = std::max(width / 2, 1), chromaHeight = std::max(height / 2, 1);
  const int right = width > 1, below = height > 1;
  for (int y = 0; y < chromaHeight; ++y) {
    const u8 *upper = bytes.Row(2 * y), *lower = bytes.Row(2 * y + below);
    for (int x = 0; x < chromaWidth; ++x) {
      const Rgb mean = Mean(RgbAt<Format>(upper, 2 * x), RgbAt<Format>(upper, 2 * x + right),
                            RgbAt<Format>(lower, 2 * x), RgbAt<Format>(lower, 2 * x + right));
      to.cb.Row(y)[x] = kCb(mean);
      to.cr.Row(y)[x] = kCr(mean);
    }
  }
  RepeatEdges(to.luma, width, height);
  for (const Plane& plane : {to.cb, to.cr}) RepeatEdges(plane, chromaWidth, chromaHeight);
}

template <SourceFormat Format>
void AverageChroma(const u8* upper, const u8* lower, int pairs, u8* __restrict to) {
  for (int x = 0; x < pairs; ++x) {
    const u8 a = upper[4 * x], b = lower[4 * x];
    to[x] = static_cast<u8>(Format == SourceFormat::kYuvs
                                ? (a + b + 1) / 2
                                : (static_cast<i8>(a) + static_cast<i8>(b)) / 2 + kGray);
  }
}

// Below the source, its last two rows take turns.
template <SourceFormat Format>
void ConvertYuv(SourcePixels source, Picture to) {
  const auto [format, bytes, width, height] = source;
  const int pairs = (width + 1) / 2, rowPairs = (height + 1) / 2;
  const auto row = [&](int y) {
    return source.bytes.Row(std::min(2 * std::min(y / 2, rowPairs - 1) + y % 2, source.height - 1));
  };
  for (int y = 0; y < to.luma.height; ++y) {
    const u8* const from = row(y);
    u8* __restrict const luma = to.luma.Row(y);
    for (int x = 0; x < width; ++x) luma[x] = from[2 * x];
  }
  for (int y = 0; y < rowPairs; ++y) {
    AverageChroma<Format>(row(2 * y) + 1, row(2 * y + 1) + 1, pairs, to.cb.Row(y));
    AverageChroma<Format>(row(2 * y) + 3, row(2 * y + 1) + 3, pairs, to.cr.Row(y));
  }
  RepeatEdges(to.luma, width, to.luma.height);
  for (const Plane& plane : {to.cb, to.cr}) RepeatEdges(plane, pairs, rowPairs);
}

void ConvertPixels(const SourcePixels& source, const Picture& to) {
  using enum SourceFormat;
  if (source.format == kArgb) return ConvertRgb<kArgb>(source, to);
  if (source.format == kRgb) return ConvertRgb<kRgb>(source, to);
  RunVectorized(
      [](SourcePixels from, Picture planes) {
        from.format == kYuvs ? ConvertYuv<kYuvs>(from, planes) : ConvertYuv<kYuvu>(from, planes);
      },
      source, to);
}

// A source one pixel wide or high has no chroma.
void CopyPlane(const ConstPlane& from, const Plane& to) {
  if (from.width == 0 || from.height == 0) return Fill(to, to.width, to.height, kGray);
  Copy(from, to, from.width, from.height);
  RepeatEdges(to, from.width, from.height);
}

}  // namespace

ConstPicture PlanesOf(const Source& source, const Picture& room) {
  const ConstPicture* const planes = std::get_if<ConstPicture>(&source);
  if (!planes) {
    ConvertPixels(std::get<SourcePixels>(source), room);
    return room;
  }
  if (planes->luma.width == room.luma.width && planes->luma.height == room.luma.height)
    return *planes;
  CopyPlane(planes->luma, room.luma);
  CopyPlane(planes->cb, room.cb);
  CopyPlane(planes->cr, room.cr);
  return room;
}

}  // namespace svq3
