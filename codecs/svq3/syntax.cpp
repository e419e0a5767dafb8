/*
 * Turns sequence headers, slice headers and macroblocks into the bits of the stream. PutMacroblock
 * fixes the order of a macroblock's codes and passes them to a callback: BitsOf adds up their
 * lengths and WriteMacroblock writes them, so a counted size matches the written one. Both need
 * the quantiser the decoder holds at that point, because only the difference from it is sent.
 */
#include "codecs/svq3/syntax.h"

#include "codecs/svq3/syntax_tables.h"

namespace svq3 {
namespace {

constexpr u32 kPredictedPictureType = 0, kKeyPictureType = 2;

// Types of macroblocks in a predicted picture. A key picture counts from the first intra type.
constexpr int kSkippedType = 0, kIntra4x4Type = 8, kRefreshType = 33;

// The number of a whole-block intra type also carries its prediction mode and pattern: mode 2,
// chroma 1 and some quadrant set give 8 + 1 + 2 + 4 + 12 = 27. For inter macroblocks the shape's
// value is the type number itself.
int TypeOf(const Macroblock& macroblock) {
  const auto& [quadrants, chroma] = macroblock.pattern;
  switch (macroblock.kind) {
    case Macroblock::kSkipped:
      return kSkippedType;
    case Macroblock::kInter:
      return macroblock.motion.shape;
    case Macroblock::kIntra4x4:
      return kIntra4x4Type;
    case Macroblock::kIntra16x16:
      return kIntra4x4Type + 1 + static_cast<int>(macroblock.wholeMode) + 4 * chroma +
             (quadrants != 0 ? 12 : 0);
    default:
      return kRefreshType;
  }
}

// With third pels, a third is 0, a half is 10 and the remaining grid is 11. Without them one bit
// is enough, 1 for a half.
BitCode CodeOfGrid(Grid grid, bool thirdPels) {
  if (!thirdPels) return {grid == kHalfPel, 1};
  return grid == kThirdPel ? BitCode{0, 1} : BitCode{grid == kHalfPel ? 0b10u : 0b11u, 2};
}

template <class Put>
void PutMotion(const Motion& motion, bool thirdPels, Put put) {
  put(CodeOfGrid(motion.grid, thirdPels));
  for (const auto [x, y] :
       std::span(motion.differences).first(PartitionsOf(motion.shape).Count())) {
    // The vertical difference goes before the horizontal one.
    put(CodeOf(SignedNumber(y)));
    put(CodeOf(SignedNumber(x)));
  }
}

template <class Put>
void PutMacroblock(const Macroblock& macroblock, const PictureHeader& header, int heldQuantiser,
                   Put put) {
  const Macroblock::Kind kind = macroblock.kind;
  // A key picture must hold intra macroblocks only, as a smaller type would become negative here;
  // type 27 is sent as 19.
  put(CodeOf(TypeOf(macroblock) - (header.isKey ? kIntra4x4Type : 0)));
  if (kind == Macroblock::kSkipped) return;
  if (kind == Macroblock::kInter) PutMotion(macroblock.motion, header.sequence.thirdPels, put);
  if (kind == Macroblock::kIntra4x4)
    for (int n = 0; n < 16; n += 2)
      put(CodeOf(kRankPairNumbers[macroblock.modeRanks[n]][macroblock.modeRanks[n + 1]]));
  // A 16 by 16 intra macroblock has its pattern in the type already.
  if (kind != Macroblock::kIntra16x16) {
    const auto& numbers = kind == Macroblock::kInter ? kInterPatternNumbers : kIntraPatternNumbers;
    put(CodeOf(numbers[macroblock.pattern.Number()]));
  }
  if (SendsQuantiser(macroblock, header))
    put(CodeOf(SignedNumber(macroblock.quantiser - heldQuantiser)));
  for (const u16 number : macroblock.levels.Numbers()) put(CodeOf(number));
}

}  // namespace

std::vector<u8> BytesOf(const SequenceHeader& header) {
  // The option bit, no regions, two bits that are always set, no reordering, two that never are,
  // and no mask.
  constexpr BitCode kFixedFlags{0b1'0'11'1'00'0, 8};
  u8 bytes[8];
  BitWriter writer(bytes);
  // A size without a name leaves the search at place 7, and that number, 111 in three bits,
  // announces the two explicit sides. The header is then 37 bits long, or 13 with a name, so 8
  // bytes are enough.
  const auto named = std::ranges::find(kNamedSizes, std::pair(header.width, header.height));
  writer.Put(static_cast<u32>(named - kNamedSizes.begin()), 3);
  if (named == kNamedSizes.end()) {
    writer.Put(header.width, 12);
    writer.Put(header.height, 12);
  }
  writer.Put(1, 1);  // half pels
  writer.Put(header.thirdPels, 1);
  writer.Put(kFixedFlags);
  writer.AlignToByte();
  return {writer.Written().begin(), writer.Written().end()};
}

void WriteSliceHeader(const PictureHeader& header, std::optional<int> firstInPacket,
                      BitWriter& writer) {
  writer.Put(CodeOf(header.isKey ? kKeyPictureType : kPredictedPictureType));
  // The position takes at least 6 bits, and more once the picture needs them: 320 by 240 has 300
  // macroblocks and takes 9.
  if (firstInPacket)
    writer.Put(*firstInPacket,
               std::max<int>(6, std::bit_width<u32>(header.sequence.Macroblocks())));
  else
    writer.Put(0, 1);  // not protected
  writer.Put(header.number, 8);
  writer.Put(header.quantiser, 5);
  writer.Put(header.adaptive, 1);
  writer.Put(0, 5);  // no regions, and no extensions
}

// When this is false the decoder keeps its quantiser, so the caller's held value must stay as it
// is too.
bool SendsQuantiser(const Macroblock& macroblock, const PictureHeader& header) {
  return macroblock.kind == Macroblock::kIntra16x16 ||
         (header.adaptive && !header.isKey && macroblock.pattern.Number() != 0);
}

int BitsOf(const Macroblock& macroblock, const PictureHeader& header, int heldQuantiser) {
  int bits = 0;
  PutMacroblock(macroblock, header, heldQuantiser, [&](BitCode code) { bits += code.length; });
  return bits;
}

[[gnu::flatten]] void WriteMacroblock(const Macroblock& macroblock, const PictureHeader& header,
                                      int heldQuantiser, BitWriter& writer) {
  // The codes go through a local copy, whose state can stay in registers. Without the assignment
  // at the end the caller's writer would not move on.
  BitWriter local = writer;
  PutMacroblock(macroblock, header, heldQuantiser, [&](BitCode code) { local.Put(code); });
  writer = local;
}

}  // namespace svq3
