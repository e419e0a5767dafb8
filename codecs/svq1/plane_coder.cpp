/*
 * Codes one plane of a frame and rebuilds the picture that the next frame is predicted from. For a
 * predicted frame SearchMotion must come first, as it prepares the reference and leaves each
 * macroblock its motion. Code then goes over the plane twice: Pass::DecideType picks all types
 * from estimates, and Pass::Code writes the trees at a scale that follows the bits spent so far.
 * Choices compare one cost throughout, the error plus the bits times the scale.
 */
#include "codecs/svq1/plane_coder.h"

#include <limits>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/macroblocks/block_sums.h"
#include "codecs/svq1/motion_search.h"
#include "codecs/svq1/source_planes.h"
#include "codecs/svq1/tree_coder.h"
#include "codecs/svq1/vector_prediction.h"

namespace svq1 {
namespace {

using macroblocks::MacroblocksFor;
using enum BlockType;

constexpr int kLumaRange = 15, kChromaRange = 8;

// What the tree of a macroblock is guessed to take at least, before its type is decided.
constexpr int kIntraTreeBits = 8, kInterTreeBits = 2;

// The further the budget is below this, the more are skips preferred and four vectors shunned.
constexpr int kAmpleBudget = 64;
// Counted in bits, so they are multiplied by the scale before they meet an error.
constexpr f32 kLumaSkipBonus = 64, kChromaSkipBonus = 16, kFourVectorPenalty = 30;  // bits
constexpr f32 kLeastFourVectorPenalty = 3.125f;

// Stores the sum of the two as far as samples can hold it, and answers its error before that.
int Reconstruct(const Block& wanted, const Block& coded, InTreeOrder<u8> prediction, Samples to) {
  int error = 0;
  for (int i = 0; i < kMacroblockSamples; ++i) {
    // Equals the rebuilt sample less the source, before clamping. With a prediction of 250, a
    // wanted 5 and a coded 8, the error is 3 and the stored sample 255.
    const auto off = static_cast<i16>(coded[i] - wanted[i]);
    error += std::max<i16>(off, -off);
    prediction[i] = static_cast<u8>(std::clamp<i16>(prediction[i] + coded[i], 0, 255));
  }
  StoreMacroblock(prediction, to);
  return error;
}

}  // namespace

// The coding of one plane of one frame.
class PlaneCoder::Pass {
 public:
  // A budget of 64 or more gives a scarcity of 0, which turns bonus and penalty off. A budget of
  // 16 gives 48 / 64 = 0.75, and so a luma skip bonus of 48 bits.
  Pass(PlaneCoder& coder, const PlaneJob& job, int budget)
      : job_(job),
        all_(coder.AllMacroblocks()),
        source_(coder.Source()),
        picture_(coder.layout_.Over<u8>(coder.pictures_[job.picture])),
        reference_(coder.reference_),
        scarcity_(static_cast<f32>(std::max(kAmpleBudget - budget, 0)) / kAmpleBudget),
        skipBonus_(scarcity_ * (coder.plane_ == kLuma ? kLumaSkipBonus : kChromaSkipBonus)) {}

  // By guesses from the motion search, before any tree is known.
  void DecideType(Place place, Macroblock& macroblock, f32 scale) const {
    // Key frames and macroblocks whose turn it is in the refresh must not lean on the reference.
    // This flag forces them to intra here and forbids the skip later.
    macroblock.maySkip = !job_.isKey && !job_.refresh.Holds(macroblock.refreshNumber);
    // A key frame writes no type codes, as its macroblocks are all intra.
    const int intraBits = job_.isKey ? 0 : BlockTypeCode(kIntra).length;
    const auto decide = [&](BlockType type, const Vectors& vectors, int bits) {
      macroblock.type = type, macroblock.vectors = vectors, macroblock.headBits = bits;
    };
    if (!macroblock.maySkip) return decide(kIntra, {}, intraBits);

    const Motion& motion = macroblock.motion;
    const Vectors whole{motion.whole, motion.whole, motion.whole, motion.whole};
    const int oneBits = HeadBits(place, kOneVector, whole);
    const int fourBits = HeadBits(place, kFourVectors, motion.quadrants);
    const auto weigh = [&](int bits) { return static_cast<f32>(bits) * scale; };
    // At scale 2 and scarcity 0.75 this is 60 x 0.75 = 45. Below a scale of about 0.104 the fixed
    // least takes over, so four vectors keep a price at fine scales.
    const f32 penalty = std::max(scale * kFourVectorPenalty, kLeastFourVectorPenalty) * scarcity_;
    const f32 intra = weigh(intraBits + kIntraTreeBits) + static_cast<f32>(Deviation(place));
    const f32 one = weigh(oneBits + kInterTreeBits) + static_cast<f32>(motion.wholeError);
    const f32 four =
        penalty + weigh(fourBits + kInterTreeBits) + static_cast<f32>(motion.quadrantsError);
    // One vector wins every tie. Between the other two, intra must be strictly cheaper.
    if (one <= std::min(intra, four)) return decide(kOneVector, whole, oneBits);
    if (intra < four) return decide(kIntra, {}, intraBits);
    decide(kFourVectors, motion.quadrants, fourBits);
  }

  struct Outcome {
    int bits, error;
  };

  // It is skipped after all when its tree does not pay.
  Outcome Code(Place place, Macroblock& macroblock, f32 scale, BitWriter& writer) const {
    const auto [x, y] = place.Corner();
    const InTreeOrder<u8> prediction = Prediction(place, macroblock);
    Block wanted;
    // What the tree has to code is source minus prediction. For intra the prediction is zero, so
    // it is the samples themselves.
    std::ranges::transform(FetchMacroblock(source_.At(x, y)), prediction, wanted.begin(),
                           std::minus<i16>());
    TreeCoder tree(wanted, macroblock.type == kIntra ? kIntraCoding : kInterCoding, scale,
                   job_.fast);
    // Nothing has been written yet, so the macroblock can still turn into a skip. The head's cost
    // goes in because a skip saves that too.
    if (!tree.Choose(static_cast<f32>(macroblock.headBits) * scale, SkipCost(macroblock, scale)))
      return Skip(place, macroblock, writer);

    if (!job_.isKey)
      CodeHead(all_, place, macroblock.type, macroblock.vectors,
               [&](BitCode code) { writer.Put(code); });
    const std::size_t start = writer.BitPosition();
    // The picture is built from what the tree really wrote, not from the source, so that it
    // matches what a decoder shows.
    const int error = Reconstruct(wanted, tree.Write(writer), prediction, picture_.At(x, y));
    // The head counts as it was estimated. A neighbour that was skipped since may have changed the
    // vector prediction and with it the true length; Code measures the plane's total from the
    // writer instead.
    return {macroblock.headBits + static_cast<int>(writer.BitPosition() - start), error};
  }

 private:
  static constexpr BitCode kSkipCode = BlockTypeCode(kSkipped);

  int HeadBits(Place place, BlockType type, const Vectors& vectors) const {
    int bits = 0;
    // Runs the same routine that writes the head, with an action that adds up lengths, so estimate
    // and output follow one set of rules.
    CodeHead(all_, place, type, vectors, [&](BitCode code) { bits += code.length; });
    return bits;
  }

  int Deviation(Place place) const {
    const ConstSamples block = source_.At(place.Corner().x, place.Corner().y);
    return macroblocks::BlockDeviation<16, 16>(
        block, macroblocks::BlockSum<16, 16>(block) / kMacroblockSamples);
  }

  InTreeOrder<u8> Prediction(Place place, const Macroblock& macroblock) const {
    // Returns before the reference is touched, which a key frame need not have.
    if (macroblock.type == kIntra) return {};
    return FetchQuadrants([&](int q) {
      // The reference is addressed in half samples, so the corner is doubled and the vector added
      // as it is. With one vector all four quadrants hold the same.
      return reference_->At(
          2 * (place.Corner().x + CornerOfQuadrant(q).x) + macroblock.vectors[q].x,
          2 * (place.Corner().y + CornerOfQuadrant(q).y) + macroblock.vectors[q].y);
    });
  }

  f32 SkipCost(const Macroblock& macroblock, f32 scale) const {
    // An infinite cost can't win, so a refreshed or key macroblock is always coded.
    if (!macroblock.maySkip) return std::numeric_limits<f32>::infinity();
    // The still error is exactly that of copying the reference. A bonus of 48 bits at scale 2
    // forgives 96 of it.
    return kSkipCode.length * scale + static_cast<f32>(macroblock.motion.stillError) -
           skipBonus_ * scale;
  }

  Outcome Skip(Place place, Macroblock& macroblock, BitWriter& writer) const {
    const auto [x, y] = place.Corner();
    macroblock.type = kSkipped;
    // Cleared because the heads of later macroblocks are coded with a view to their neighbours'
    // vectors.
    macroblock.vectors = {};
    writer.Put(kSkipCode);
    macroblocks::Copy(reference_->At(2 * x, 2 * y), picture_.At(x, y), kMacroblockSize,
                      kMacroblockSize);
    return {kSkipCode.length, macroblock.motion.stillError};
  }

  const PlaneJob& job_;
  const Macroblocks all_;
  const ConstSamples source_;
  const Samples picture_;
  const std::optional<macroblocks::HalfPelPlanes>& reference_;
  const f32 scarcity_;  // 0 to 1
  const f32 skipBonus_;
};

// Sides are rounded up to whole macroblocks: a luma width of 80 makes a chroma width of 20, kept
// in 2 macroblocks or 32 samples. The buffers get their full size here, and source_ merely lends
// its size to the copies.
PlaneCoder::PlaneCoder(int plane, int width, int height)
    : plane_(plane),
      width_(plane == kLuma ? width : ChromaSamplesFor(width)),
      height_(plane == kLuma ? height : ChromaSamplesFor(height)),
      grid_{MacroblocksFor(width_), MacroblocksFor(height_)},
      layout_{grid_.width * kMacroblockSize, grid_.height * kMacroblockSize},
      macroblocks_(grid_.SampleCount()),
      source_(layout_.SampleCount()),
      pictures_{source_, source_},
      halves_{source_, source_, source_},
      blockSums_(layout_.SampleCount()) {}

i64 PlaneCoder::SearchMotion(int reference, f32 lastMeanError, bool fast) {
  const auto sums = layout_.Over<u16>(blockSums_);
  // The block sums and the half-sample planes must both belong to this reference before Run reads
  // them.
  SumAllBlocks8x8(Picture(reference), sums);
  reference_.emplace(Picture(reference), layout_.Over<u8>(halves_[0]), layout_.Over<u8>(halves_[1]),
                     layout_.Over<u8>(halves_[2]));
  // The mean error is per sample, the search's threshold per macroblock: 1.5 becomes 384. A plane
  // that came out poorly last time is thus searched less closely.
  const MotionSearch search{Source(),
                            *reference_,
                            sums,
                            plane_ == kLuma ? kLumaRange : kChromaRange,
                            static_cast<int>(lastMeanError * kMacroblockSamples),
                            fast};
  return search.Run(AllMacroblocks());
}

f32 PlaneCoder::Code(const PlaneJob& job, RateControl& rate, BitWriter& writer) {
  const Pass pass(*this, job, rate.Budget());
  const f32 firstScale = rate.BeginPlane(plane_);
  // Types are settled for the whole plane at the first scale, before any tree is written.
  ForEachMacroblock(AllMacroblocks(), [&](Place place, Macroblock& macroblock) {
    pass.DecideType(place, macroblock, firstScale);
  });

  const std::size_t start = writer.BitPosition();
  i64 errors = 0;
  ForEachMacroblock(AllMacroblocks(), [&](Place place, Macroblock& macroblock) {
    const auto [bits, error] = pass.Code(place, macroblock, rate.NextScale(), writer);
    // Must come before the next macroblock asks for its scale, which reacts to the bits counted
    // here.
    rate.CountMacroblock(bits);
    errors += error;
  });
  const f32 meanError = Snapped(static_cast<f64>(errors) / static_cast<f64>(layout_.SampleCount()));
  // Hands over the bits really written, which the sum of the counted ones may miss.
  rate.EndPlane(static_cast<int>(writer.BitPosition() - start), meanError);
  return meanError;
}

bool PlaneCoder::PicturesDiffer() const {
  // A width of 17 compares 20 samples. That stays inside the row, as rows are multiples of 16
  // long, but a difference in the padding counts as well.
  const int inWholeWords = (width_ + 3) & ~3;
  for (int y = 0; y < height_; ++y)
    if (std::memcmp(Picture(0).Row(y), Picture(1).Row(y), inWholeWords) != 0) return true;
  return false;
}

}  // namespace svq1
