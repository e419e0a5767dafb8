/*
 * Codes the macroblocks of a picture in order, each as a header and its quantised blocks, and
 * tracks the quantiser that a decoder holds at that point. The rebuilt samples come straight from
 * each macroblock or, when a TransformedPicture is given, later from its Rebuild. Then Transform
 * must run first with the same plan, CodePicture once for each pass, and Rebuild last, since it
 * reads the quantisers that the final pass left.
 */
#include "codecs/h263/picture_coder.h"

#include "codecs/h263/codes.h"
#include "codecs/zigzag.h"

namespace h263 {
namespace {

using macroblocks::kBlockSize;
using macroblocks::MacroblockSamples;
using macroblocks::PassOrder;
using macroblocks::Residual;

// The zigzag positions in row or column n and beyond.
struct Beyond {
  u64 row = 0, column = 0;
};
// Bit k stands for zigzag position k, so one AND tells whether a level lies in row or column n or
// beyond. If kZigzag[k] is 17, which is row 2 and column 1, bit k is in the row masks 0 to 2 and
// the column masks 0 and 1.
constexpr auto kBeyond = [] {
  std::array<Beyond, kBlockSize> masks;
  for (int n = 0; n < kBlockSize; ++n)
    for (int k = 0; k < 64; ++k) {
      masks[n].row |= u64{kZigzag[k] / kBlockSize >= n} << k;
      masks[n].column |= u64{kZigzag[k] % kBlockSize >= n} << k;
    }
  return masks;
}();

// Columns go first when the levels reach into the lower half, and either not into the right half or
// further right than down.
PassOrder OrderOfPasses(u64 nonZero) {
  constexpr int kHalf = kBlockSize / 2;
  if (!(nonZero & kBeyond[kHalf].row)) return PassOrder::kRowsFirst;
  bool columnsFirst = !(nonZero & kBeyond[kHalf].column);
  // With levels down to row 5 and out to column 6, n = 6 finds a column but no row, so columns go
  // first. With 5 and 5 no n does, and rows go first.
  for (int n = kHalf + 1; n < kBlockSize; ++n)
    columnsFirst |= (nonZero & kBeyond[n].column) && !(nonZero & kBeyond[n].row);
  return columnsFirst ? PassOrder::kColumnsFirst : PassOrder::kRowsFirst;
}

// None for an intra macroblock.
std::optional<MacroblockSamples> PredictionOf(const PicturePlan& plan,
                                              const ReferencePicture* reference, Place place) {
  if (plan[place].intra) return {};
  return reference->Prediction(place, plan[place].vector);
}

class PictureCoder {
 public:
  PictureCoder(const PictureJob& job, BitWriter& writer) : job_(job), writer_(writer) {}

  PictureTally Code() {
    quantiser_ = tally_.firstQuantiser = WantedQuantiser({0, 0});
    PutPictureHeader(writer_, job_.header, quantiser_);
    ForEachPlace(job_.plan.format, [&](Place place) {
      if (place.column == 0 && HasGobHeader(place.row) && !job_.plan.LeavesOut(place))
        BeginGob(place);
      const std::size_t start = writer_.BitPosition();
      const int textureBits = CodeMacroblock(place);
      if (job_.model) job_.model->AfterMacroblock(quantiser_, BitsSince(start), textureBits);
    });
    return tally_;
  }

 private:
  int WantedQuantiser(Place place) const {
    return std::max({int{job_.quantisers[place]}, job_.finestQuantiser,
                     job_.model ? job_.model->Quantiser() : 0});
  }

  // The GOB header carries the quantiser in full, so here it may jump by more than the step
  // allowed between macroblocks.
  void BeginGob(Place first) {
    const std::size_t start = writer_.BitPosition();
    quantiser_ = WantedQuantiser(first);
    PutGobHeader(writer_, first.row, quantiser_);
    if (job_.model) job_.model->Spend(BitsSince(start));
  }

  // Answers the bits of its blocks.
  int CodeMacroblock(Place place) {
    const auto rebuilt = job_.rebuilt.Blocks(place.column, place.row);
    if (job_.plan.LeavesOut(place)) {
      writer_.Put(kNotCoded);
      // TransformedPicture::Rebuild skips these macroblocks, so this copy has to fill them even
      // when there are several passes.
      const MacroblockSamples shown = job_.reference->Prediction(place, job_.plan[place].vector);
      for (int b = 0; b < macroblocks::kBlocksInMacroblock; ++b)
        Copy(shown[b], rebuilt[b], kBlockSize, kBlockSize);
      return 0;
    }
    // This is a copy, since quantising uses up a residual and a later pass needs the transformed
    // one intact.
    Residual residual = job_.transformed ? *job_.transformed->residuals[place]
                                         : Residual(job_.source.Blocks(place.column, place.row),
                                                    PredictionOf(job_.plan, job_.reference, place));
    const int coarsest = quantiser_ + kLargestQuantiserStep;
    // From a quantiser of 10, a wanted 15 becomes 12 and a wanted 5 becomes 8. What Quantise
    // answers, not what it was asked for, goes into the header and the map.
    const int quantiser = residual.Quantise(
        std::clamp(WantedQuantiser(place), quantiser_ - kLargestQuantiserStep, coarsest), coarsest);
    PutHeader(place, residual.Pattern(), quantiser);
    const std::size_t start = writer_.BitPosition();
    PutBlocks(writer_, residual);
    if (job_.transformed)
      job_.transformed->quantisers[place] = static_cast<u8>(quantiser);
    else
      residual.Rebuild(rebuilt, OrderOfPasses);
    return BitsSince(start);
  }

  void PutHeader(Place place, u32 pattern, int quantiser) {
    const auto& [intra, vector, activity] = job_.plan[place];
    // Nothing tells the decoder of a new quantiser here, so quantiser_ and the tally stay as they
    // are and the next step counts from the old value.
    if (!intra && pattern == 0 && vector == MotionVector{}) return writer_.Put(kNotCoded);

    const MotionVector predictor = job_.plan.PredictedVector(place);
    PutMacroblockHeader(writer_, job_.header.inter,
                        {.intra = intra,
                         .pattern = pattern,
                         .quantiserStep = quantiser - quantiser_,
                         .vectorDifference = {vector.x - predictor.x, vector.y - predictor.y}});
    quantiser_ = quantiser;
    ++tally_.codedCount;
    tally_.quantiserSum += quantiser;
  }

  int BitsSince(std::size_t position) const {
    return static_cast<int>(writer_.BitPosition() - position);
  }

  const PictureJob& job_;
  BitWriter& writer_;
  int quantiser_ = 0;  // the one that a decoder has
  PictureTally tally_;
};

}  // namespace

PictureTally CodePicture(const PictureJob& job, BitWriter& writer) {
  return PictureCoder(job, writer).Code();
}

void TransformedPicture::Transform(const PicturePlan& plan, const ConstPicture& source,
                                   const ReferencePicture* reference) {
  // If the object served an earlier picture, a residual from then must be reset where this one
  // leaves the macroblock out, or Rebuild would write it.
  ForEachPlace(plan.format, [&](Place place) {
    if (plan.LeavesOut(place))
      residuals[place].reset();
    else
      residuals[place].emplace(source.Blocks(place.column, place.row),
                               PredictionOf(plan, reference, place));
  });
}

void TransformedPicture::Rebuild(PictureFormat format, const Picture& rebuilt) {
  ForEachPlace(format, [&](Place place) {
    std::optional<Residual>& residual = residuals[place];
    if (!residual) return;
    residual->Quantise(quantisers[place], quantisers[place]);
    residual->Rebuild(rebuilt.Blocks(place.column, place.row), OrderOfPasses);
  });
}

}  // namespace h263
