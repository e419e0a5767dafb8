#pragma once

#include "codecs/h261/picture_format.h"

// Decides, before any bit is written, how each macroblock of a picture is predicted.
namespace h261 {

enum class Prediction : u8 {
  kIntra,
  kInter,  // from the same place
  kMoved,  // from another, through the loop filter
};

struct MacroblockPlan {
  Prediction prediction = Prediction::kIntra;
  MotionVector vector;
  u16 activity = 0;  // how far its luma is from its mean, or from its prediction
};
using PicturePlan = MacroblockMap<MacroblockPlan>;

// H.261 wants a macroblock intra once in every 132 times that it is sent, lest decoders with other
// inverse transforms drift away. For each, how often it may still be sent without.
constexpr u8 kForcedUpdatePeriod = 132;
using UpdateCountdowns = MacroblockMap<u8>;

// Fast looks at a quarter of the samples.
void PlanIntraPicture(const macroblocks::ConstPlane& source, bool fast, PicturePlan& plan);

// Changes the plan of an intra picture where prediction pays. Answers at how many macroblocks it
// does not; forced updates are not among them.
int PlanPrediction(const macroblocks::ConstPlane& source, const macroblocks::ConstPlane& reference,
                   const UpdateCountdowns& countdowns, PicturePlan& plan);

}  // namespace h261
