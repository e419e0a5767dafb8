#pragma once

#include "codecs/h263/plan.h"
#include "codecs/h263/refresh.h"
#include "codecs/h263/thorough_search.h"

// Decides for each macroblock between intra coding and a prediction.
namespace h263 {

// Makes all macroblocks intra. Fast mode looks at a quarter of the samples.
void PlanIntraPicture(const ConstPlane& source, bool fast, PicturePlan& plan);

struct PredictionJob {
  ConstPlane source;
  const ReferencePicture& reference;
  bool fast;
  RefreshCounters* refresh;  // 0 without gradual refresh
  ThoroughSearch::Memory& memory;
};

// Fills a fresh plan. False at a cut: over a third of the macroblocks are better off intra.
bool PlanPrediction(const PredictionJob& job, PicturePlan& plan);

}  // namespace h263
