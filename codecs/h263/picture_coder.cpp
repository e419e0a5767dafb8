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
  for (int n = kHalf + 1; n < kBlockSize; ++n)
    columnsFirst |= (nonZero & kBeyond[n].column) && !(nonZero & kBeyond[n].row);
  return columnsFirst ? PassOrder::kColumnsFirst : PassOrder::kRowsFirst;
}

class PictureCoder {
 public:
  PictureCoder(const PictureJob& job, BitWriter& writer) : job_(job), writer_(writer) {}

  PictureTally Code() {
    quantiser_ = tally_.firstQuantiser = WantedQuantiser({0, 0});
    PutPictureHeader(writer_, job_.header, quantiser_);
    ForEachPlace(job_.plan.format, [&](Place place) {
      if (place.column == 0 && HasGobHeader(place.row) && !LeftOut(place)) BeginGob(place);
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

  bool LeftOut(Place place) const { return !job_.plan[place].intra && !job_.plan.Covers(place); }

  void BeginGob(Place first) {
    const std::size_t start = writer_.BitPosition();
    quantiser_ = WantedQuantiser(first);
    PutGobHeader(writer_, first.row, quantiser_);
    if (job_.model) job_.model->Spend(BitsSince(start));
  }

  // Answers the bits of its blocks.
  int CodeMacroblock(Place place) {
    const MacroblockSamples source = job_.source.Blocks(place.column, place.row);
    if (job_.plan[place].intra) return CodeResidual(place, Residual(source));
    const MacroblockSamples prediction = job_.reference->Prediction(place, job_.plan[place].vector);
    if (!LeftOut(place)) return CodeResidual(place, Residual(source, prediction));

    writer_.Put(kNotCoded);
    const auto rebuilt = job_.rebuilt.Blocks(place.column, place.row);
    for (int b = 0; b < macroblocks::kBlocksInMacroblock; ++b)
      Copy(prediction[b], rebuilt[b], kBlockSize, kBlockSize);
    return 0;
  }

  int CodeResidual(Place place, Residual&& residual) {
    const int coarsest = quantiser_ + kLargestQuantiserStep;
    const int quantiser = residual.Quantise(
        std::clamp(WantedQuantiser(place), quantiser_ - kLargestQuantiserStep, coarsest), coarsest);
    PutHeader(place, residual.Pattern(), quantiser);
    const std::size_t start = writer_.BitPosition();
    PutBlocks(writer_, residual);
    residual.Rebuild(job_.rebuilt.Blocks(place.column, place.row), OrderOfPasses);
    return BitsSince(start);
  }

  void PutHeader(Place place, u32 pattern, int quantiser) {
    const auto& [intra, vector, activity] = job_.plan[place];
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

}  // namespace h263
