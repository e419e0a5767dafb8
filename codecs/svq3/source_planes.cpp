/*
 * Brings a source of varying format and size to planes of whole macroblocks. PlanesOf hands back
 * planes that already have the room's size, copies others, and sends packed pixels through
 * ConvertPixels, which picks a loop by format. Each path that fills the room writes the source's
 * own area first and then repeats its edges outwards, so the edge samples must be final by then.
 */
#include "codecs/svq3/source_planes.h"

#include "codecs/macroblocks/source_conversion.h"
#include "support/avx2.h"

namespace svq3 {
namespace {

using namespace macroblocks;

// Multiplies a colour by its share of a plane, with 16 bits behind the point. Each product is cut
// on its own, so white is 254.
class Weight {
 public:
  // Splits off the sign, so that negative products are cut towards zero like positive ones. White
  // in Cb then sums to 8355840 - 2824273 - 5531566 = 1 and gives 128; cut downwards, the sum would
  // be -1 and give 127.
  constexpr Weight(f64 weight) : Weight(weight < 0 ? -1 : 1, weight < 0 ? -weight : weight) {}

  constexpr i32 operator*(u8 colour) const {
    return sign_ * (colour * whole_ + (colour * fraction_ >> 16));
  }

 private:
  constexpr Weight(i32 sign, f64 size)
      : sign_(sign),
        whole_(static_cast<i32>(size * 65536)),
        fraction_(static_cast<i32>((size * 65536 - whole_) * 65536) + 1) {}

  i32 sign_, whole_, fraction_;  // 16 bits each, rounded up so that no product falls short
};

struct Mix {
  constexpr u8 operator()(Rgb colour) const {
    // The shift rounds down, unlike the cut of the products: red in Cb is -43.1, which becomes -44
    // and so 84.
    const i32 sum = red * colour.red + green * colour.green + blue * colour.blue;
    return static_cast<u8>(offset + (sum >> 16));
  }

  int offset;
  Weight red, green, blue;
};

constexpr Mix kLuma{0, 0.299, 0.587, 0.114};
// The negative weights add up to -0.5, so sums run from -128 to 127 after the shift and fit a byte
// without clipping.
constexpr Mix kCb{kGray, -0.169, -0.331, 0.5}, kCr{kGray, 0.5, -0.419, -0.081};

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
    const u8* const from = bytes.Row(y);
    // The __restrict is a promise that the room does not overlap the source.
    u8* __restrict const luma = to.luma.Row(y);
    for (int x = 0; x < width; ++x) luma[x] = kLuma(RgbAt<Format>(from, x));
  }
  const int chromaWidth = std::max(width / 2, 1), chromaHeight = std::max(height / 2, 1);
  // Offsets of 0 or 1: a single column or row is its own neighbour and counts twice in the mean.
  const int right = width > 1, below = height > 1;
  for (int y = 0; y < chromaHeight; ++y) {
    const u8 *upper = bytes.Row(2 * y), *lower = bytes.Row(2 * y + below);
    u8* __restrict const cb = to.cb.Row(y);
    u8* __restrict const cr = to.cr.Row(y);
    for (int x = 0; x < chromaWidth; ++x) {
      const Rgb mean = Mean(RgbAt<Format>(upper, 2 * x), RgbAt<Format>(upper, 2 * x + right),
                            RgbAt<Format>(lower, 2 * x), RgbAt<Format>(lower, 2 * x + right));
      cb[x] = kCb(mean);
      cr[x] = kCr(mean);
    }
  }
  RepeatEdges(to.luma, width, height);
  for (const Plane& plane : {to.cb, to.cr}) RepeatEdges(plane, chromaWidth, chromaHeight);
}

template <SourceFormat Format>
void AverageChroma(const u8* upper, const u8* lower, int pairs, u8* __restrict to) {
  for (int x = 0; x < pairs; ++x) {
    // The pointers start at a chroma byte of the first pair, and a pair has 4 bytes.
    const u8 a = upper[4 * x], b = lower[4 * x];
    // Bytes 0xFD and 0xFC give 253 as unsigned, rounded up. As signed they are -3 and -4, whose
    // mean is cut to -3 and gives 125.
    to[x] = static_cast<u8>(Format == SourceFormat::kYuvs
                                ? (a + b + 1) / 2
                                : (static_cast<i8>(a) + static_cast<i8>(b)) / 2 + kGray);
  }
}

// Below the source, its last two rows take turns.
template <SourceFormat Format>
void ConvertYuv(SourcePixels source, Picture to) {
  const auto [format, bytes, width, height] = source;
  // Rounded up, so an odd last column has chroma of its own; its row must hold the whole 4 bytes
  // of that pair.
  const int pairs = (width + 1) / 2, rowPairs = (height + 1) / 2;
  const auto row = [&](int y) {
    // With 6 rows, y = 6, 7, 8 read rows 4, 5, 4. With 5 rows, the outer limit makes every y from
    // 4 on read row 4.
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
  // Luma rows are already filled to the bottom, so this extends them only to the right.
  RepeatEdges(to.luma, width, to.luma.height);
  for (const Plane& plane : {to.cb, to.cr}) RepeatEdges(plane, pairs, rowPairs);
}

void ConvertPixels(const SourcePixels& source, const Picture& to) {
  using enum SourceFormat;
  RunVectorized(
      [](SourcePixels from, Picture planes) {
        // Chosen once, outside the loops over pixels, so that each loop is compiled for a single
        // format.
        switch (from.format) {
          case kArgb:
            return ConvertRgb<kArgb>(from, planes);
          case kYuvs:
            return ConvertYuv<kYuvs>(from, planes);
          case kYuvu:
            return ConvertYuv<kYuvu>(from, planes);
          default:
            return ConvertRgb<kRgb>(from, planes);
        }
      },
      source, to);
}

// A source one pixel wide or high has no chroma.
void CopyPlane(const ConstPlane& from, const Plane& to) {
  // An empty plane has no sample to repeat.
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
  // The result then points into the source's own memory, which has to outlive it. Only luma is
  // compared; chroma is taken to match.
  if (planes->luma.width == room.luma.width && planes->luma.height == room.luma.height)
    return *planes;
  CopyPlane(planes->luma, room.luma);
  CopyPlane(planes->cb, room.cb);
  CopyPlane(planes->cr, room.cr);
  return room;
}

}  // namespace svq3
