/*
 * Codes a picture macroblock by macroblock into slices and gathers the bits and quantisers spent
 * on it. Key and predicted pictures share one loop and differ in the function they hand to it,
 * which fills in a single reused macroblock. In predicted pictures that function chooses between
 * refresh, motion and intra coding, with a quantiser that can follow the bits written so far.
 */
#include "codecs/svq3/picture_coder.h"

#include "codecs/svq3/edge_filter.h"
#include "codecs/svq3/intra_macroblock.h"
#include "codecs/svq3/motion_search.h"
#include "codecs/svq3/residual.h"
#include "codecs/svq3/slice_writer.h"

namespace svq3 {
namespace {

constexpr int kRefreshAdvantage = 2;  // by which a refresh is finer, within a data rate

// code(site, index, bits spent, macroblock) fills in a macroblock whose list of levels is empty.
// One that its packet has no room for is coded anew, since the next slice hides its neighbours.
template <class Code>
CodedPicture CodeMacroblocks(const PictureJob& job, Code code) {
  const int columns = job.header.sequence.Columns(), count = job.header.sequence.Macroblocks();
  SliceWriter slices(job.header, job.packetPayload, job.destination);
  CodedPicture picture;
  PictureAccount& account = picture.account;
  Macroblock macroblock;
  int quantiserSum = 0;
  job.map.BeginPicture();
  // The index moves on only after a write, so a macroblock that found no room opens the next
  // slice. Each slice must therefore accept at least one, or the loop would not end.
  for (int index = 0; index < count;) {
    slices.BeginSlice(index);
    job.map.BeginSlice();
    for (; index < count; ++index) {
      const Position at{index % columns * kMacroblockSize, index / columns * kMacroblockSize};
      macroblock.levels.CutTo(0);
      code(Site(job.source, job.shown, at), index, account.macroblockBits, macroblock);
      if (!slices.HasRoomFor(macroblock)) break;
      account.macroblockBits += slices.Write(macroblock);
      quantiserSum += slices.HeldQuantiser();
      picture.newMacroblocks +=
          macroblock.kind == Macroblock::kIntra4x4 || macroblock.kind == Macroblock::kRefresh;
    }
  }
  account.bits = slices.Bits();
  account.meanQuantiser = static_cast<f64>(quantiserSum) / count;
  account.lastQuantiser = macroblock.quantiser;
  picture.size = slices.Finish();
  return picture;
}

void CodeInterMacroblock(const Site& site, const ReferencePicture& reference, Macroblock& coded) {
  const Motion& motion = coded.motion;
  // The prediction has to be in the shown picture first, since the coded difference is added to it
  // there.
  reference.Predict(site, motion);
  coded.pattern.quadrants = CodeInterLuma(site.luma, {coded.quantiser}, coded.levels);
  coded.pattern.chroma = CodeChroma(site.chroma, {coded.quantiser}, coded.levels);
  // Skipping needs a zero vector, not just a zero difference from the predictor, and no levels in
  // luma or chroma.
  const bool unmoved =
      motion.shape == k16x16 && motion.grid == kWholePel && motion.vectors[0] == MotionVector{};
  coded.kind = unmoved && coded.pattern.Number() == 0 ? Macroblock::kSkipped : Macroblock::kInter;
}

bool FindMotion(const PictureJob& job, const Prediction& prediction, const Site& site, int index,
                int bitWeight, Motion& motion) {
  // The left neighbour's entry is already up to date, unless it was refreshed: then no search ran
  // and an older result stands. In the first column index - 1 would be the end of the row above.
  const bool leftFailed = site.at.x > 0 && prediction.searchFailed[index - 1];
  const SearchContext context{
      .site = site,
      .reference = prediction.reference,
      .map = job.map,
      .bitWeight = bitWeight,
      .gridBits = job.header.sequence.thirdPels ? 2 : 1,
      .unrest = leftFailed ? Unrest::kWild : UnrestAround(job.map, site.at)};
  const bool found =
      ChooseMotion(context, prediction.searchMode, EstimateIntraCost(site, bitWeight), motion);
  prediction.searchFailed[index] = !found;
  return found;
}

}  // namespace

CodedPicture CodeKeyPicture(const PictureJob& job) {
  const Quantiser quantiser{job.header.quantiser, true};
  const CodedPicture picture =
      CodeMacroblocks(job, [&](const Site& site, int, i64, Macroblock& coded) {
        coded.quantiser = quantiser.number;
        CodeIntraMacroblock(site, quantiser, job.map, coded);
      });
  // Filtering waits for the last macroblock, so that none is coded beside samples already
  // filtered.
  FilterEdges(job.shown, quantiser.number);
  return picture;
}

CodedPicture CodePredictedPicture(const PictureJob& job, const Prediction& prediction) {
  const int count = job.header.sequence.Macroblocks(), finest = prediction.finestQuantiser;
  return CodeMacroblocks(job, [&](const Site& site, int index, i64 spent, Macroblock& coded) {
    // For example, with an adaptive plan of quantiser 10, target 1000 and no excess, 600 bits
    // spent halfway are 100 too many: 10 * 1.12 gives quantiser 11 and bit weight 23.
    const auto [quantiser, bitWeight] = prediction.plan.At(index, count, spent, finest);
    coded.quantiser = quantiser;
    if (prediction.refreshed.Holds(index)) {
      if (job.header.adaptive) coded.quantiser = std::max(quantiser - kRefreshAdvantage, finest);
      CodeRefreshMacroblock(site, {coded.quantiser}, job.map, coded);
    } else if (FindMotion(job, prediction, site, index, bitWeight, coded.motion)) {
      CodeInterMacroblock(site, prediction.reference, coded);
    } else {
      CodeIntraMacroblock(site, {quantiser}, job.map, coded);
    }
  });
}

}  // namespace svq3
