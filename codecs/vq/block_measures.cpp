/*
 * Measures each 4 x 4 block in two ways: how far it moved from the planes before, and how much it
 * would lose if coded at half size. Both functions walk the rows of blocks and hand each row to a
 * loop that fills its stretch of the result. Results are capped at kLargestMeasure to fit 16 bits.
 */
#include "codecs/vq/block_measures.h"

#include "support/avx2.h"

// The loops run along a row of blocks, so that the compiler measures many blocks at once.
namespace vq {
namespace {

// The samples of one row of blocks.
struct BlockRow {
  BlockRow(const Planes& planes, int row)
      : y{planes.y.Row(4 * row), planes.y.Row(4 * row + 1), planes.y.Row(4 * row + 2),
          planes.y.Row(4 * row + 3)},
        u{planes.u.Row(2 * row), planes.u.Row(2 * row + 1)},
        v{planes.v.Row(2 * row), planes.v.Row(2 * row + 1)} {}

  const u8 *y[4], *u[2], *v[2];
};

// The square reaches 65025, which fits 16 bits only without a sign.
u16 SquaredDifference(u8 a, u8 b) {
  const auto difference = static_cast<i16>(a - b);
  return static_cast<u16>(difference * difference);
}

// The luma weights add up to 32 and chroma has 8 squares. If every sample differs by 10, colour
// coding gives (3200 >> 4) + (800 >> 2) = 400, and the shift of 3 gives 400 from luma alone, so
// one change limit suits both codings.
constexpr auto kMeasureChanges = [](BlockRow now, BlockRow before, int blocks, int lumaShift,
                                    i16* __restrict changes) {
  for (int block = 0; block < blocks; ++block) {
    int luma = 0, chroma = 0;
    for (int y = 0; y < 4; ++y)
      for (int x = 0; x < 4; ++x)
        luma += (1 + (y % 3 == 0) + (x % 3 == 0)) *
                SquaredDifference(now.y[y][4 * block + x], before.y[y][4 * block + x]);
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < 2; ++x)
        chroma += SquaredDifference(now.u[y][2 * block + x], before.u[y][2 * block + x]) +
                  SquaredDifference(now.v[y][2 * block + x], before.v[y][2 * block + x]);
    changes[block] =
        static_cast<i16>(std::min((luma >> lumaShift) + (chroma >> 2), kLargestMeasure));
  }
};

// Squared distance of four samples from their rounded mean: 10, 10, 10 and 20 have the mean 13 and
// give 9 + 9 + 9 + 49 = 76.
int Spread(u8 a, u8 b, u8 c, u8 d) {
  const u8 mean = static_cast<u16>(a + b + c + d + 2) >> 2;
  return SquaredDifference(a, mean) + SquaredDifference(b, mean) + SquaredDifference(c, mean) +
         SquaredDifference(d, mean);
}

constexpr auto kMeasureSmoothErrors = [](BlockRow row, const u8* blockU, const u8* blockV,
                                         int blocks, i16* __restrict errors) {
  for (int block = 0; block < blocks; ++block) {
    int worst = 0;
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < 2; ++x) {
        // Counts quarters along the row: each has four luma samples but one sample of each chroma
        // plane.
        const int at = 2 * block + x;
        const u8 *upper = row.y[2 * y], *lower = row.y[2 * y + 1];
        const int luma = Spread(upper[2 * at], upper[2 * at + 1], lower[2 * at], lower[2 * at + 1]);
        const int chroma = SquaredDifference(row.u[y][at], blockU[block]) +
                           SquaredDifference(row.v[y][at], blockV[block]);
        // Chroma counts four times because one of its samples covers four of luma. Taking the
        // worst quarter keeps three flat ones from hiding a sharp edge in the fourth.
        worst = std::max(worst, luma + 4 * chroma);
      }
    errors[block] = static_cast<i16>(std::min(worst, kLargestMeasure));
  }
};

}  // namespace

Measures MeasureChanges(const Planes& now, const Planes& before, Coding coding) {
  const int across = now.y.width / 4, rows = now.y.height / 4;
  const int lumaShift = coding == Coding::kColour ? 4 : 3;
  Measures changes(across * rows);
  for (int row = 0; row < rows; ++row)
    RunVectorized(kMeasureChanges, BlockRow(now, row), BlockRow(before, row), across, lumaShift,
                  &changes[row * across]);
  return changes;
}

Measures MeasureSmoothErrors(const Planes& planes) {
  // Chroma has 2 x 2 samples per block, so halving leaves one for each block, and the halved
  // plane's size is also the count of blocks.
  const Plane u = Halve(planes.u), v = Halve(planes.v);
  Measures errors(u.samples.size());
  for (int row = 0; row < u.height; ++row)
    RunVectorized(kMeasureSmoothErrors, BlockRow(planes, row), u.Row(row), v.Row(row), u.width,
                  &errors[row * u.width]);
  return errors;
}

}  // namespace vq
