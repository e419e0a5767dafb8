#include "codecs/h263/thorough_search.h"

#include <bit>
#include <utility>

#include "codecs/macroblocks/block_sums.h"

namespace h263 {
namespace {

using FullMatcher = Matcher<macroblocks::Pattern::kAll>;

constexpr int kRange = 15;       // whole samples around the predictor
constexpr int kOverhang = 15;    // of a block over the picture's edge
constexpr int kGoodError = 600;  // spares the full search

// One component of the vectors that may be tried, in whole samples.
struct Reach {
  int centre;  // the predictor's; may lie just outside
  int first, last;

  Reach(int predictor, int macroblock, int pictureSize)
      : centre(std::clamp(predictor, -32, 32) >> 1),
        first(std::max(centre - kRange, -kOverhang - macroblock * kMacroblockSize)),
        last(std::min(centre + kRange, pictureSize - 1 - macroblock * kMacroblockSize)) {}

  int Start() const { return std::clamp(centre, first, last); }
  bool Holds(int component) const { return component >= first && component <= last; }
};

struct Window {
  Reach x, y;

  bool Holds(MotionVector halves) const { return x.Holds(halves.x / 2) && y.Holds(halves.y / 2); }
};

// Downhill in steps of two samples, then one step of one.
void SearchInSteps(FullMatcher& matcher, const Window& window) {
  constexpr int kOneSample = 2, kTwoSamples = 4;
  MotionVector centre = matcher.best.vector;
  const auto inWindow = [&](MotionVector vector, MotionVector) { return window.Holds(vector); };
  matcher.TryRing(kTwoSamples, inWindow);
  while (matcher.best.vector != centre) {
    const MotionVector before = std::exchange(centre, matcher.best.vector);
    matcher.TryRing(kTwoSamples, [&](MotionVector vector, MotionVector) {
      const int away = std::max(std::abs(vector.x - before.x), std::abs(vector.y - before.y));
      return away > kTwoSamples && window.Holds(vector);
    });
  }
  matcher.TryRing(kOneSample, inWindow);
}

// The squares of -kRange and up, as far as a row that begins at the centre's right needs them.
constexpr auto kPenalties = [] {
  std::array<u16, 64> squares;
  for (int i = 0; i < 64; ++i) squares[i] = static_cast<u16>((i - kRange) * (i - kRange));
  return squares;
}();

// All of the window but its last row and column. A position must beat the best one with its squared
// distance from the predictor added, which stands for the bits of the vector.
void SearchFully(FullMatcher& matcher, const Window& window,
                 const macroblocks::QuadrantSums& quadrants, macroblocks::Rows<const u16> sums) {
  const auto& [across, down] = window;
  const u16* penalties = &kPenalties[across.first - across.centre + kRange];
  const u32 inWindow = (1u << (across.last - across.first)) - 1;
  int bestScore = matcher.best.error;
  for (int y = down.first; y < down.last; ++y) {
    const int rowPenalty = (y - down.centre) * (y - down.centre);
    if (rowPenalty >= bestScore) continue;
    u32 open =
        inWindow & quadrants.FindNear(sums.At(across.first, y), bestScore - rowPenalty, penalties);
    for (; open != 0; open &= open - 1) {
      const int i = std::countr_zero(open);
      const MotionVector vector{2 * (across.first + i), 2 * y};
      const int error = matcher.ErrorAt(vector), score = error + rowPenalty + penalties[i];
      if (score >= bestScore) continue;
      bestScore = score;
      matcher.best = {vector, error};
    }
  }
}

}  // namespace

ThoroughSearch::ThoroughSearch(const ConstPlane& source, const ReferencePicture& reference,
                               Memory& memory)
    : source_(source),
      reference_(reference),
      blockSums_(
          macroblocks::PlaneLayout{source.width, source.height, reference.Luma().border}.Over<u16>(
              memory)) {
  SumAllBlocks8x8(reference.Luma(), blockSums_);
}

Match ThoroughSearch::Find(Place place, MotionVector predictor) const {
  const Window window{{predictor.x, place.column, source_.width},
                      {predictor.y, place.row, source_.height}};
  FullMatcher matcher(source_, reference_, place, {2 * window.x.Start(), 2 * window.y.Start()});
  SearchInSteps(matcher, window);
  if (matcher.best.error > kGoodError)
    SearchFully(matcher, window, macroblocks::QuadrantSums(LumaAt(source_, place)),
                blockSums_.At(place.column * kMacroblockSize, place.row * kMacroblockSize));
  matcher.TryRing(1, [](MotionVector, MotionVector) { return true; });
  return matcher.best;
}

}  // namespace h263
