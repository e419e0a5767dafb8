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

// Sets bit i, 0 to 31, where |sums[i] - sum| + penalties[i] is below the limit.
u32 PromisingPositions(const u16* sums, int sum, const u16* penalties, int limit) {
  const __m128i own = _mm_set1_epi16(static_cast<i16>(sum));
  const __m128i limits = _mm_set1_epi16(static_cast<i16>(limit));
  const auto hopeless = [&](int i) {
    const __m128i other = _mm_loadu_si128(reinterpret_cast<const __m128i*>(sums + i));
    const __m128i bounds =
        _mm_adds_epu16(_mm_or_si128(_mm_subs_epu16(other, own), _mm_subs_epu16(own, other)),
                       _mm_loadu_si128(reinterpret_cast<const __m128i*>(penalties + i)));
    return _mm_cmpeq_epi16(_mm_subs_epu16(limits, bounds), _mm_setzero_si128());
  };
  const auto sixteen = [&](int i) {
    return static_cast<u32>(_mm_movemask_epi8(_mm_packs_epi16(hopeless(i), hopeless(i + 8))));
  };
  return ~(sixteen(0) | sixteen(16) << 16);
}

// All of the window but its last row and column. A position must beat the best one with its squared
// distance from the predictor added, which stands for the bits of the vector. Two blocks differ by
// no less than their sums do, and that rules most positions out unseen.
void SearchFully(FullMatcher& matcher, const Window& window, int blockSum,
                 macroblocks::Rows<const u16> sums) {
  const auto& [across, down] = window;
  const u16* penalties = &kPenalties[across.first - across.centre + kRange];
  const u32 inWindow = (1u << (across.last - across.first)) - 1;
  int bestScore = matcher.best.error;
  for (int y = down.first; y < down.last; ++y) {
    const int rowPenalty = (y - down.centre) * (y - down.centre);
    if (rowPenalty >= bestScore) continue;
    u32 open = inWindow & PromisingPositions(sums.At(across.first, y).first, blockSum, penalties,
                                             bestScore - rowPenalty);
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
  SumAllBlocks16x16(reference.Luma(), blockSums_);
}

Match ThoroughSearch::Find(Place place, MotionVector predictor) const {
  const Window window{{predictor.x, place.column, source_.width},
                      {predictor.y, place.row, source_.height}};
  FullMatcher matcher(source_, reference_, place, {2 * window.x.Start(), 2 * window.y.Start()});
  SearchInSteps(matcher, window);
  if (matcher.best.error > kGoodError)
    SearchFully(matcher, window, macroblocks::BlockSum<16, 16>(LumaAt(source_, place)),
                blockSums_.At(place.column * kMacroblockSize, place.row * kMacroblockSize));
  matcher.TryRing(1, [](MotionVector, MotionVector) { return true; });
  return matcher.best;
}

}  // namespace h263
