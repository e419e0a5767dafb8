/*
 * Rebuilds a picture in plain arithmetic. One of the Predict functions writes a prediction into
 * the plane, AddDifference adds the inverse transform of the coefficients to it, and FilterEdges
 * then smooths the edges of the 4 x 4 blocks over a whole plane. The order matters, since each
 * step reads what the one before left in the same samples. Draw writes all samples in raster
 * order, and Rim fetches the neighbours for PredictBlock and PredictMacroblock.
 */
#include "codecs/svq3/reference_pixels_testing.h"

#include <algorithm>

namespace reference::svq3 {
namespace {

template <class Sample>
void Draw(Plane& plane, Vector at, Vector size, Sample sample) {
  for (int y = 0; y < size.y; ++y)
    for (int x = 0; x < size.x; ++x) plane.At(at.x + x, at.y + y) = static_cast<u8>(sample(x, y));
}

// The samples around a block: the corner is 0, those above it count up, those to its left down.
struct Rim {
  const Plane& plane;
  Vector at;

  // With the block at (8, 8), rim(1) is (8, 7), right above its first sample, and rim(-1) is (7,
  // 8), left of it.
  int operator()(int i) const {
    const int x = at.x - 1 + std::max(i, 0), y = at.y - 1 + std::max(-i, 0);
    Require(plane.Holds(x, y), "a prediction from outside the picture");
    return plane.At(x, y);
  }
};

int Interpolated(const Plane& plane, int x, int y, Vector sixths) {
  if (sixths.x % 3 == 0 && sixths.y % 3 == 0)
    return plane.AtHalves(2 * x + sixths.x / 3, 2 * y + sixths.y / 3);
  const int a = plane.Nearest(x, y), b = plane.Nearest(x + 1, y);
  const int c = plane.Nearest(x, y + 1), d = plane.Nearest(x + 1, y + 1);
  // Along one axis the weights add up to 6: two sixths across give (4a + 2b + 3) / 6.
  if (sixths.x == 0 || sixths.y == 0)
    return ((6 - sixths.x - sixths.y) * a + sixths.x * b + sixths.y * c + 3) / 6;
  // In thirds, u = v = 1 weighs a, b, c and d by 4, 3, 3 and 2 of 12.
  const int u = sixths.x / 2, v = sixths.y / 2;
  return ((6 - u - v) * a + (3 + u - v) * b + (3 - u + v) * c + (u + v) * d + 6) / 12;
}

}  // namespace

Coefficients InverseTransformed(const Coefficients& coefficients) {
  constexpr int basis[4][4] = {
      {13, 13, 13, 13}, {17, 7, -7, -17}, {13, -13, -13, 13}, {7, -17, 17, -7}};
  Coefficients sums{};
  for (int k = 0; k < 16; ++k)
    for (int i = 0; i < 16 && coefficients[k] != 0; ++i)
      sums[i] += coefficients[k] * basis[k % 4][i % 4] * basis[k / 4][i / 4];
  // Rounds by adding half of 1 << 20. A first coefficient alone counts 13 * 13 = 169 times, so
  // 3102 still gives 0 and 3103 gives 1.
  for (i64& sum : sums) sum = (sum + 0x80000) >> 20;
  return sums;
}

void AddDifference(const Coefficients& coefficients, Plane& plane, Vector at) {
  const Coefficients difference = InverseTransformed(coefficients);
  Draw(plane, at, {4, 4}, [&](int x, int y) {
    return Clipped(plane.At(at.x + x, at.y + y) + static_cast<int>(difference[4 * y + x]));
  });
}

void Fill(Plane& plane, Vector at, Vector size, int value) {
  Draw(plane, at, size, [&](int, int) { return value; });
}

int MeanAround(const Plane& plane, Vector above, bool useAbove, Vector left, bool useLeft) {
  int sum = 0;
  for (int i = 0; i < 4; ++i) {
    if (useAbove) sum += plane.At(above.x + i, above.y);
    if (useLeft) sum += plane.At(left.x, left.y + i);
  }
  const int count = 4 * (useAbove + useLeft);
  return count == 0 ? 128 : (sum + count / 2) / count;
}

void PredictBlock(Mode mode, Plane& luma, Vector at) {
  const Rim rim{luma, at};
  Draw(luma, at, {4, 4}, [&](int x, int y) {
    if (mode == kVertical) return rim(x + 1);
    if (mode == kHorizontal) return rim(-y - 1);
    if (mode == kDownRight) return (rim(x - y - 1) + 2 * rim(x - y) + rim(x - y + 1) + 2) / 4;
    // The limit of 4 keeps this to the rim directly beside the block; from x + y = 2 on, the
    // samples share one value.
    const int distance = std::min(x + y + 2, 4);
    return (rim(distance) + rim(-distance)) / 2;
  });
}

void PredictMacroblock(int mode, Plane& luma, Vector at) {
  Require(mode != 0, "a macroblock predicted by its mean");
  const Rim rim{luma, at};
  if (mode != 3)
    return Draw(luma, at, {16, 16}, [&](int x, int y) { return rim(mode == 1 ? x + 1 : -y - 1); });
  const auto slope = [&](int side) {
    int sum = 0;
    // A rim that rises by 1 a sample has the sum 408, hence 102 and 31: nearly 32, which is one
    // level a sample after the division below.
    for (int i = 1; i <= 8; ++i) sum += i * (rim(side * (8 + i)) - rim(side * (8 - i)));
    return 5 * (sum / 4) / 16;
  };
  // The format has the two slopes crosswise, and does not clip.
  const int down = slope(1), across = slope(-1);
  // Chosen so that the sample at (7, 7) is the rounded mean of the rim's two ends, whatever the
  // slopes are.
  const int corner = 16 * (rim(16) + rim(-16)) - 7 * (down + across) + 16;
  Draw(luma, at, {16, 16}, [&](int x, int y) { return (corner + y * down + x * across) / 32; });
}

void PredictChroma(Plane& chroma, Vector at) {
  // The upper right block prefers the samples above and the lower left one those to the left; each
  // takes the other side at a picture edge. The two on the diagonal use what there is.
  const bool hasAbove = at.y > 0, hasLeft = at.x > 0;
  for (const int y : {0, 4})
    for (const int x : {0, 4})
      Fill(chroma, {at.x + x, at.y + y}, {4, 4},
           MeanAround(chroma, {at.x + x, at.y - 1}, hasAbove && (x >= y || !hasLeft),
                      {at.x - 1, at.y + y}, hasLeft && (y >= x || !hasAbove)));
}

void PredictByMotion(const Planes& from, Vector vector, Planes& to, Vector at, Vector size) {
  // Keeps the fraction from 0 to 5 for negative vectors too: -1 becomes the whole step -1 and the
  // fraction 5.
  const Vector sixths{(vector.x % 6 + 6) % 6, (vector.y % 6 + 6) % 6};
  const Vector whole{(vector.x - sixths.x) / 6, (vector.y - sixths.y) / 6};
  for (int plane = 0; plane < 3; ++plane) {
    const int scale = plane == 0 ? 1 : 2;  // chroma takes the luma's fraction as it is
    const Vector start{at.x / scale + whole.x / scale, at.y / scale + whole.y / scale};
    Draw(to[plane], {at.x / scale, at.y / scale}, {size.x / scale, size.y / scale},
         [&](int x, int y) { return Interpolated(from[plane], start.x + x, start.y + y, sixths); });
  }
}

void FilterEdges(Plane& plane, int quantiser) {
  const int limit = kFilterLimits[quantiser];
  const auto filter = [&](int p1, u8& p0, u8& q0, int q1) {
    // Samples 10, 10, 18, 18 give the step 24 / 8 = 3, cut to 1 at quantiser 11. Below that the
    // limit is 0 and nothing changes.
    const int step = std::clamp(((q0 - p0) * 4 - q1 + p1) / 8, -limit, limit);
    p0 = Clipped(p0 + step);
    q0 = Clipped(q0 - step);
  };
  // Vertical edges come first over the whole plane, as the horizontal ones read their results.
  for (int y = 0; y < plane.height; ++y)
    for (int x = 4; x < plane.width; x += 4)
      filter(plane.At(x - 2, y), plane.At(x - 1, y), plane.At(x, y), plane.At(x + 1, y));
  for (int y = 4; y < plane.height; y += 4)
    for (int x = 0; x < plane.width; ++x)
      filter(plane.At(x, y - 2), plane.At(x, y - 1), plane.At(x, y), plane.At(x, y + 1));
}

}  // namespace reference::svq3
