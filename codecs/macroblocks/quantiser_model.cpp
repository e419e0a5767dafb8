/*
 * Chooses a quantiser for each macroblock so that a picture comes out near its planned bits. The
 * choice rests on the bits and the weighted activity still left, and on two estimates, of texture
 * and of overhead, that are corrected by what each macroblock really took. Results have to be
 * reported once for each macroblock, in the order of the plan's activities.
 */
#include "codecs/macroblocks/quantiser_model.h"

#include <algorithm>
#include <cmath>

#include "codecs/macroblocks/quantiser.h"

namespace macroblocks {
namespace {

constexpr f64 kSamples = 256;  // of a macroblock's luma
constexpr f64 kImplausibleTexture =
    4.532360142;  // pi / ln 2; samples of K from here on don't count

}  // namespace

void QuantiserModel::Estimate::Add(f64 sample, f64 done) {
  sum = static_cast<f32>(sum + sample);
  ++count;
  // Moves from the starting value to the average of the samples as the picture advances: a quarter
  // through, the average counts for 25%.
  value = static_cast<f32>((1 - done) * start + done * sum / count);
}

QuantiserModel::QuantiserModel(Parameters learned, const Plan& plan)
    : activities_(plan.activities),
      bitsPerSample_(plan.bitsPerSample),
      bitsLeft_(plan.bits),
      texture_{learned.texture, 1},
      overhead_{learned.overhead, plan.zeroOverheadSamples} {
  // The first quantiser depends on this sum over the whole picture, so it has to be complete
  // before the choice.
  for (const int activity : activities_) weightedActivityLeft_ += Weight(activity) * activity;
  quantiser_ = NextQuantiser();
}

void QuantiserModel::AfterMacroblock(int quantiser, int bits, int textureBits) {
  const int activity = activities_[next_++];
  const f64 done = static_cast<f64>(next_) / activities_.size();
  if (activity > 0 && textureBits > 0) {
    const f64 step = 2 * quantiser;
    const f64 sample = step * step * textureBits / (kSamples * activity * activity);
    if (sample < kImplausibleTexture) texture_.Add(sample, done);
  }
  if (bits > 0) overhead_.Add((bits - textureBits) / kSamples, done);

  bitsLeft_ -= bits;
  // Rounding in the repeated subtraction could leave a sum just below 0, which the square root
  // can't take.
  weightedActivityLeft_ = std::max(weightedActivityLeft_ - Weight(activity) * activity, 0.0f);
  if (next_ < activities_.size()) quantiser_ = NextQuantiser();
}

// At low rates a change of quantiser costs more than it gains; weights near the activity keep the
// quantisers alike.
f32 QuantiserModel::Weight(int activity) const {
  if (bitsPerSample_ >= 0.5) return 1;
  // At 0.25 bits a sample an activity of 9 weighs 9 - 8 x 0.5 = 5. The weight reaches 1 at 0.5
  // bits, where the other branch takes over without a jump.
  return static_cast<f32>(activity + (1 - activity) * 2 * bitsPerSample_);
}

int QuantiserModel::NextQuantiser() const {
  // Overhead expected for all remaining macroblocks, this one included, is set aside first. When
  // nothing is left for texture, only the coarsest quantiser remains.
  const f64 textureBits = bitsLeft_ - kSamples * (activities_.size() - next_) * overhead_.value;
  if (textureBits <= 0) return kCoarsestQuantiser;
  const int activity = activities_[next_];
  const f64 step = std::sqrt(kSamples * texture_.value * activity * weightedActivityLeft_ /
                             (textureBits * Weight(activity)));
  // The step is twice the quantiser, and the added 1 rounds to the nearest: a step of 13 gives 7.
  return static_cast<int>(std::clamp<f64>((step + 1) / 2, kFinestQuantiser, kCoarsestQuantiser));
}

}  // namespace macroblocks
