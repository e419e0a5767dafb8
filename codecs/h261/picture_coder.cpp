/*
 * Codes a picture GOB by GOB: each macroblock is predicted, its residual is quantised and written,
 * and the result is rebuilt into the job's picture. The wanted quantiser is worked out anew for
 * each macroblock, because the model, if there is one, is told after each how many bits it took.
 */
#include "codecs/h261/picture_coder.h"

#include "codecs/h261/loop_filter.h"
#include "codecs/h261/syntax.h"

namespace h261 {
namespace {

using macroblocks::MacroblockSamples;
using macroblocks::Residual;

int WantedQuantiser(const PictureJob& job) {
  return job.model ? std::max(job.model->Quantiser(), job.finestQuantiser) : job.finestQuantiser;
}

class GobCoder {
 public:
  GobCoder(const PictureJob& job, int gob, int quantiser, BitWriter& writer)
      : job_(job),
        gob_(gob),
        writer_(writer),
        headers_(writer, job.format.GobNumber(gob), quantiser) {}

  void CodeMacroblock(int index) {
    const Place place = job_.format.PlaceOf(gob_, index);
    const auto [column, row] = place;
    const MacroblockSamples source = job_.source.Blocks(column, row);
    const MotionVector vector = job_.plan[place].vector;
    switch (job_.plan[place].prediction) {
      case Prediction::kIntra:
        return Code(index, place, Residual(source));
      case Prediction::kInter:
        return Code(index, place, Residual(source, job_.reference.Blocks(column, row)));
      case Prediction::kMoved:
        // The second vector is halved and cut towards zero: 7 gives 3 and -7 gives -3.
        const FilteredPrediction filtered(
            job_.reference.Blocks(column, row, vector, {vector.x / 2, vector.y / 2}));
        return Code(index, place, Residual(source, filtered.Blocks()));
    }
  }

 private:
  void Code(int index, Place place, Residual&& residual) {
    const MacroblockPlan& plan = job_.plan[place];
    const int quantiser = residual.Quantise(WantedQuantiser(job_));
    const u32 pattern = residual.Pattern();

    const std::size_t start = writer_.BitPosition();
    // An inter macroblock with an empty pattern is skipped without a header. A moved one is still
    // sent, since its vector and filter change the picture by themselves. Only macroblocks that
    // are sent count down, and an intra one first starts again from the full period.
    if (pattern != 0 || plan.prediction != Prediction::kInter) {
      headers_.PutMacroblock(index, plan, quantiser, pattern);
      if (residual.Intra()) job_.countdowns[place] = kForcedUpdatePeriod;
      --job_.countdowns[place];
    }
    const std::size_t blocksStart = writer_.BitPosition();
    PutBlocks(writer_, residual);
    if (job_.model)
      job_.model->AfterMacroblock(quantiser, BitsSince(start), BitsSince(blocksStart));

    // Done for skipped macroblocks too, so that the rebuilt picture has no gaps.
    residual.Rebuild(job_.rebuilt.Blocks(place.column, place.row));
  }

  int BitsSince(std::size_t position) const {
    return static_cast<int>(writer_.BitPosition() - position);
  }

  const PictureJob& job_;
  int gob_;
  BitWriter& writer_;
  GobHeaders headers_;
};

}  // namespace

int CodeGobs(const PictureJob& job, BitWriter& writer) {
  int quantiser = 0;
  for (int gob = 0; gob < job.format.GobCount(); ++gob) {
    quantiser = WantedQuantiser(job);
    GobCoder coder(job, gob, quantiser, writer);
    if (job.model) job.model->Spend(kGobHeaderBits);
    for (int index = 0; index < kMacroblocksInGob; ++index) coder.CodeMacroblock(index);
  }
  return quantiser;
}

}  // namespace h261
