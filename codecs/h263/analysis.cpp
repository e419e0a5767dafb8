/*
 * Gives each macroblock the cheaper of two descriptions: its deviation from its own mean, for
 * intra, or the error of the best match a search finds in the reference. Planner visits the places
 * of the source, writes each decision into the plan and counts those where intra wins, from which
 * PlanPrediction tells a cut. After a cut the plan is of use only once PlanIntraPicture has
 * overwritten it.
 */
#include "codecs/h263/analysis.h"

#include <algorithm>

#include "codecs/h263/fast_search.h"

namespace h263 {
namespace {

using macroblocks::Pattern;

// Of the 99 macroblocks of QCIF, 32 give 3200 against 3267 and are no cut; 33 give 3300 and are
// one.
constexpr int kIntraPercentOfCut = 33;

// Sums over the samples that count in a mode.
template <Pattern Kind>
struct Measure {
  static constexpr int kSamples = Kind == Pattern::kAll ? 256 : 64;
  // Intra must be that much better to win.
  static constexpr int kInterBonus = Kind == Pattern::kAll ? 128 : 64;

  static u8 Mean(int sum) { return static_cast<u8>((sum + kSamples / 2) / kSamples); }

  // From a mean that an intra block can have. Black is off by 1 from any, as from a prediction.
  static int Deviation(const ConstPlane& source, Place place) {
    const macroblocks::ConstSamples block = LumaAt(source, place);
    const int mean = std::clamp<int>(Mean(macroblocks::BlockSum<16, 16, Kind>(block)), 1, 254);
    return macroblocks::BlockDeviation<16, 16, Kind>(block, mean);
  }
};
using Thorough = Measure<Pattern::kAll>;
using Fast = Measure<Pattern::kQuarter>;

class Planner {
 public:
  Planner(const PredictionJob& job, PicturePlan& plan) : job_(job), plan_(plan) {}

  void PlanThoroughly() {
    const ThoroughSearch search(job_.source, job_.reference, job_.memory);
    ForEachPlace(plan_.source, [&](Place place) {
      Decide<Thorough>(place, search.Find(place, plan_.PredictedVector(place)));
    });
  }

  // Goes over the picture as over a chessboard. The second pass borrows vectors that the first has
  // put into the plan, so the two loops cannot be merged.
  void PlanFast() {
    const FastSearch search(job_.source, job_.reference, plan_);
    ForEachPlace(plan_.source, [&](Place place) {
      if ((place.column + place.row) % 2 == 0) Decide<Fast>(place, search.Find(place));
    });
    ForEachPlace(plan_.source, [&](Place place) {
      if ((place.column + place.row) % 2 != 0) Decide<Fast>(place, search.Borrow(place));
    });
  }

  bool FoundCut() const {
    return 100 * betterIntra_ > kIntraPercentOfCut * plan_.source.MacroblockCount();
  }

 private:
  template <class Mode>
  void Decide(Place place, Match match) {
    const int deviation = Mode::Deviation(job_.source, place);
    // In thorough mode an error of 1000 against a deviation of 900 leads by -28, so the prediction
    // stays. A lead of 0 goes to intra, but with gradual refresh to the prediction.
    const int lead = match.error - Mode::kInterBonus - deviation;
    bool intra = job_.refresh ? lead > 0 : lead >= 0;
    // Counted before the refresh has its say, so macroblocks it forces to intra never add up to a
    // cut.
    betterIntra_ += intra;
    if (job_.refresh && intra)
      job_.refresh->Renew(place);
    else if (job_.refresh)
      intra = !job_.refresh->Predict(plan_.format, place, match.vector);

    plan_[place] = intra ? MacroblockPlan{true, {}, Mode::Mean(deviation)}
                         : MacroblockPlan{false, match.vector, Mode::Mean(match.error)};
  }

  const PredictionJob& job_;
  PicturePlan& plan_;
  int betterIntra_ = 0;
};

}  // namespace

void PlanIntraPicture(const ConstPlane& source, bool fast, PicturePlan& plan) {
  ForEachPlace(plan.format, [&](Place place) {
    plan[place] = {.intra = true,
                   .activity = fast ? Fast::Mean(Fast::Deviation(source, place))
                                    : Thorough::Mean(Thorough::Deviation(source, place))};
  });
}

bool PlanPrediction(const PredictionJob& job, PicturePlan& plan) {
  Planner planner(job, plan);
  if (job.fast)
    planner.PlanFast();
  else
    planner.PlanThoroughly();
  return !planner.FoundCut();
}

}  // namespace h263
