/*
 * Writes a picture's layers into one BitWriter, each call appending where the last one ended.
 * Picture and GOB headers have a fixed layout, while a macroblock header codes its address,
 * quantiser and vector against what GobHeaders remembers of the macroblock before. A GobHeaders
 * must therefore live for exactly one GOB and see its macroblocks in order, each header followed
 * by that macroblock's blocks.
 */
#include "codecs/h261/syntax.h"

#include <bit>
#include <cstdlib>

#include "codecs/h261/codes.h"

namespace h261 {
namespace {

using macroblocks::QuantisedBlock;

constexpr int kQuantiserBits = 5;
constexpr BitCode kNoExtraInformation{0, 1};  // PEI, GEI

constexpr macroblocks::RunLevelCodes kPackedCodes(CoefficientCode);

// Walks the set bits of nonZero from the lowest up and codes each level with the count of zeros
// before it. With levels at 0, 3 and 4 the runs are 0, 2 and 0.
[[gnu::always_inline]] inline void PutBlock(BitWriter& writer, const QuantisedBlock& block,
                                            bool intra) {
  u64 rest = block.nonZero;
  unsigned next = 0;
  // An intra block sends its mean in 8 bits even when nonZero lacks bit 0. An inter block cannot
  // begin with the end of block, which leaves a shorter code free for a first level of 1 or -1.
  if (intra || std::abs(block.levels[0]) == 1) {
    writer.Put(intra ? BitCode{block.IntraMeanCode(), 8} : FirstOneCode(block.levels[0]));
    rest &= ~u64{1};
    next = 1;
  }
  for (; rest != 0; rest &= rest - 1) {
    const unsigned at = std::countr_zero(rest);
    writer.Put(kPackedCodes.Of(at - next, block.levels[at]));
    next = at + 1;
  }
  writer.Put(kEndOfBlock);
}

void PutGobHeader(BitWriter& writer, int gobNumber, int quantiser) {
  writer.Put(kGobStartCode);
  writer.Put(gobNumber, 4);
  writer.Put(quantiser, kQuantiserBits);
  writer.Put(kNoExtraInformation);
}

}  // namespace

void PutPictureHeader(BitWriter& writer, PictureFormat format, i32 frameNumber) {
  constexpr u32 kCifType = 4;
  writer.Put(kPictureStartCode);
  writer.Put(static_cast<u32>(frameNumber), 5);  // TR
  writer.Put(format.IsCif() ? kCifType : 0, 6);  // PTYPE
  writer.Put(kNoExtraInformation);
}

void PutPictureEnd(BitWriter& writer) {
  writer.Put(kPictureStartCode);
  // Position 364 gets 20 zeros, up to 384; a position on a word boundary gets none.
  writer.Put(0, -writer.BitPosition() % kWordBits);
}

void PutEmptyGobs(BitWriter& writer, PictureFormat format, int quantiser) {
  for (int gob = 0; gob < format.GobCount(); ++gob)
    PutGobHeader(writer, format.GobNumber(gob), quantiser);
}

GobHeaders::GobHeaders(BitWriter& writer, int gobNumber, int quantiser)
    : writer_(writer), quantiser_(quantiser) {
  PutGobHeader(writer, gobNumber, quantiser);
}

void GobHeaders::PutMacroblock(int index, const MacroblockPlan& plan, int quantiser, u32 pattern) {
  const bool intra = plan.prediction == Prediction::kIntra;
  // As lastIndex_ starts at -1, index 0 has the address difference 1.
  writer_.Put(AddressCode(index - lastIndex_));
  if (intra || pattern != 0)
    PutType(plan.prediction, quantiser);
  else
    writer_.Put(kMovedOnlyType);

  const bool moved = plan.prediction == Prediction::kMoved;
  if (moved) {
    // The predictor is zero after a gap and at the start of a row, and line by line also after a
    // macroblock without a vector, for which lastVector_ is cleared below.
    const bool followsLast = index == lastIndex_ + 1 && index % kGobColumns != 0;
    const MotionVector predictor = followsLast ? lastVector_ : MotionVector{};
    writer_.Put(VectorCode(plan.vector.x - predictor.x));
    writer_.Put(VectorCode(plan.vector.y - predictor.y));
  }
  if (!intra && pattern != 0) writer_.Put(kPatternCodes[pattern]);
  lastIndex_ = index;
  lastVector_ = moved ? plan.vector : MotionVector{};
}

void GobHeaders::PutType(Prediction prediction, int quantiser) {
  const TypeCodes& codes = prediction == Prediction::kIntra   ? kIntraTypes
                           : prediction == Prediction::kInter ? kInterTypes
                                                              : kMovedTypes;
  // quantiser_ follows what was written, not what was asked for: a macroblock without coefficients
  // sends no quantiser, so the next one still compares with the older value.
  if (quantiser == quantiser_) return writer_.Put(codes.plain);
  writer_.Put(codes.withQuantiser);
  writer_.Put(quantiser, kQuantiserBits);
  quantiser_ = quantiser;
}

void PutBlocks(BitWriter& writer, const macroblocks::Residual& residual) {
  // The blocks go through a copy, so the caller's writer moves on only with the assignment at the
  // end.
  BitWriter local = writer;
  const bool intra = residual.Intra();
  for (const QuantisedBlock& block : residual.Blocks())
    if (intra || block.nonZero != 0) PutBlock(local, block, intra);
  writer = local;
}

}  // namespace h261
