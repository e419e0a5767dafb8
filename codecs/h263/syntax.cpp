/*
 * Writes the picture, group, macroblock and block layers of an H.263 stream. The functions keep no
 * state of their own: all that passes between them is the position in the BitWriter, so the
 * caller's order of calls is the order in the stream. A coded macroblock takes its header first
 * and its blocks after it, as the header's pattern tells a decoder which blocks have coefficients.
 */
#include "codecs/h263/syntax.h"

#include <bit>

#include "codecs/h263/codes.h"

namespace h263 {
namespace {

using macroblocks::QuantisedBlock;

constexpr int kQuantiserBits = 5;

template <bool Last>
constexpr macroblocks::RunLevelCodes kPackedCodes([](u32 run, int level) {
  return CoefficientCode(Last, run, level);
});

[[gnu::always_inline]] inline void PutBlock(BitWriter& writer, const QuantisedBlock& block,
                                            bool intra) {
  if (intra) writer.Put({block.IntraMeanCode(), 8});
  // Runs count the zeros before a level. An intra block starts at 1, its mean being sent already.
  // Inter levels at 0 and 3 give runs 0 and 2, the second with a code that also ends the block.
  unsigned next = intra;
  for (u64 rest = block.nonZero; rest != 0;) {
    const unsigned at = std::countr_zero(rest);
    rest &= rest - 1;
    const auto& codes = rest == 0 ? kPackedCodes<true> : kPackedCodes<false>;
    writer.Put(codes.Of(at - next, block.levels[at]));
    next = at + 1;
  }
}

}  // namespace

void PutPictureHeader(BitWriter& writer, const PictureHeader& header, int quantiser) {
  writer.Put(kPictureStartCode);
  writer.Put(header.temporalReference, 8);
  writer.Put(0b10'000, 5);  // PTYPE: no split screen, document camera or freeze release
  writer.Put(header.format.code, 3);
  writer.Put(header.inter, 1);
  writer.Put(header.unrestrictedVectors, 1);
  writer.Put(0, 3);  // none of the Annexes E, F and G
  writer.Put(quantiser, kQuantiserBits);
  writer.Put(0, 2);  // CPM, PEI
}

void PutGobHeader(BitWriter& writer, int row, int quantiser) {
  // Puts the start code at the beginning of a byte.
  writer.AlignToByte();
  writer.Put(kGobStartCode);
  writer.Put(row, 5);
  writer.Put(0, 2);  // GFID
  writer.Put(quantiser, kQuantiserBits);
}

void PutEmptyPicture(BitWriter& writer, PictureHeader header, int quantiser) {
  // Only inter pictures have the bit that skips a macroblock.
  header.inter = true;
  PutPictureHeader(writer, header, quantiser);
  ForEachPlace(header.format, [&](Place) { writer.Put(kNotCoded); });
}

void PutMacroblockHeader(BitWriter& writer, bool interPicture, const MacroblockHeader& header) {
  const u32 type = (header.intra ? kIntraType : kInterType) + (header.quantiserStep != 0);
  // The low two bits of the pattern are chroma, the upper four luma: 61 splits into 1 and 15.
  const u32 event = type * kEventsOfType + header.pattern % 4, luma = header.pattern / 4;
  BitCode code =
      interPicture ? kCoded.Then(kInterPictureTypeCodes[event]) : kIntraPictureTypeCodes[event];
  // Inter macroblocks look up the complement, so all four luma blocks coded, 15, takes entry 0.
  code = code.Then(kLumaPatternCodes[header.intra ? luma : luma ^ 0b1111]);
  writer.Put(header.quantiserStep == 0 ? code : code.Then(QuantiserStepCode(header.quantiserStep)));
  if (!header.intra)
    writer.Put(macroblocks::VectorCode(header.vectorDifference.x)
                   .Then(macroblocks::VectorCode(header.vectorDifference.y)));
}

void PutBlocks(BitWriter& writer, const macroblocks::Residual& residual) {
  // The copy can stay in registers; its bits count only once it is assigned back.
  BitWriter local = writer;
  const bool intra = residual.Intra();
  for (const QuantisedBlock& block : residual.Blocks()) PutBlock(local, block, intra);
  writer = local;
}

}  // namespace h263
