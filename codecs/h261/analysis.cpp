/*
 * Measures how lively each macroblock's luma is, on its own and against a motion-compensated
 * reference, and picks the prediction from the two. PlanIntraPicture must fill the plan first,
 * since PlanPrediction compares with the activities it finds there and overwrites the entries
 * where prediction wins.
 */
#include "codecs/h261/analysis.h"

#include <cmath>

#include "codecs/h261/motion_search.h"
#include "codecs/macroblocks/block_difference.h"

namespace h261 {
namespace {

using macroblocks::ConstPlane;
using macroblocks::ConstSamples;
using macroblocks::Pattern;

constexpr int kInterBonus = 16;  // intra must be that much less active to win

// SampleCount must be the number of samples that Kind visits in 16 x 16, or both means come out
// wrong.
template <Pattern Kind, int SampleCount>
u16 MeanDeviation(ConstSamples block) {
  const int mean = macroblocks::BlockSum<16, 16, Kind>(block) / SampleCount;
  return static_cast<u16>(macroblocks::BlockDeviation<16, 16, Kind>(block, mean) / SampleCount);
}

// The root of twice the mean square difference, as the checkerboard has 128 samples.
u16 InterActivity(ConstSamples block, ConstSamples prediction) {
  // A difference of 12 everywhere gives 128 * 144 / 64 = 288, whose root is cut to 16.
  const int squares =
      macroblocks::SquaredBlockDifference<16, 16, Pattern::kCheckerboard>(block, prediction);
  return static_cast<u16>(std::sqrt(static_cast<f32>(squares / 64)));
}

}  // namespace

void PlanIntraPicture(const ConstPlane& source, bool fast, PicturePlan& plan) {
  ForEachPlace(Size{source.width, source.height}, [&](Place place) {
    const ConstSamples block = LumaAt(source, place);
    const u16 activity = fast ? MeanDeviation<Pattern::kQuarter, 64>(block)
                              : MeanDeviation<Pattern::kAll, 256>(block);
    plan[place] = {Prediction::kIntra, {}, activity};
  });
}

int PlanPrediction(const ConstPlane& source, const ConstPlane& reference,
                   const UpdateCountdowns& countdowns, PicturePlan& plan) {
  MacroblockMap<MotionVector> vectors;
  FindMotion(source, reference, vectors);

  int betterIntra = 0;
  ForEachPlace(Size{source.width, source.height}, [&](Place place) {
    const MotionVector vector = vectors[place];
    const u16 activity = InterActivity(LumaAt(source, place), LumaAt(reference, place, vector));
    // The subtraction is done in int, so an activity below 16 turns negative and intra cannot win.
    if (plan[place].activity < activity - kInterBonus)
      ++betterIntra;
    else if (countdowns[place] > 0)
      plan[place] = {vector == MotionVector{} ? Prediction::kInter : Prediction::kMoved, vector,
                     activity};
  });
  return betterIntra;
}

}  // namespace h261
