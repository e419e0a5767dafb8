/*
 * Builds Huffman codes from tables of weights. A forest sorted by weight starts with one subtree
 * for the escape and one for each weighted value, and its two lightest are joined until one is
 * left. Values without a weight are then given codes made from the finished escape.
 */
#include "codecs/audio/qdm2/code_tables.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "codecs/audio/qdm2/code_weights.h"

namespace audio::qdm2 {
namespace {

// Codes that end alike so far.
struct Subtree {
  u32 weight;
  std::vector<Code*> codes;
};

// The heaviest come first, and among equals the newest.
void Insert(std::vector<Subtree>& forest, Subtree subtree) {
  const auto place = std::ranges::find_if(
      forest, [&](const Subtree& other) { return other.weight <= subtree.weight; });
  forest.insert(place, std::move(subtree));
}

void JoinAll(std::vector<Subtree>& forest) {
  // The back holds the lightest subtree, the oldest among equals. It gets bit 1 and the next one
  // bit 0. Each new bit goes in below the earlier ones, because later joins lie nearer the root
  // and the lowest bit is sent first.
  while (forest.size() > 1) {
    Subtree joined{0, {}};
    for (const u32 bit : {1, 0}) {
      joined.weight += forest.back().weight;
      for (Code* const code : forest.back().codes) {
        *code = {code->bits << 1 | bit, code->length + 1};
        joined.codes.push_back(code);
      }
      forest.pop_back();
    }
    Insert(forest, std::move(joined));
  }
}

// The escape, the value's width less one in three bits, and the value.
Code Escaped(Code escape, u32 value) {
  // Zero counts as one bit wide. For 5 the width is 3, so 5 << 3 | 2 = 42 follows the escape in
  // six bits.
  const u32 width = std::bit_width(value | 1);
  return {escape.bits | (value << 3 | (width - 1)) << escape.length,
          escape.length + 3 + static_cast<int>(width)};
}

}  // namespace

CodeTable::CodeTable(std::span<const u16> weights) {
  std::vector<Subtree> forest{{1, {&escape_}}};
  for (std::size_t value = 0; value < weights.size(); ++value)
    if (weights[value] != 0) Insert(forest, {weights[value], {&codes_[value]}});
  JoinAll(forest);
  // Must come after the joining, which settles the escape. A length of zero marks a value that had
  // no weight.
  for (u32 value = 0; value < kValues; ++value)
    if (codes_[value].length == 0) codes_[value] = Escaped(escape_, value);
}

const CodeTables& Codes() {
  static const CodeTables tables{CodeTable(kEnvelopeStartWeights),
                                 CodeTable(kEnvelopeStepWeights),
                                 CodeTable(kEnvelopeRunWeights),
                                 CodeTable(kAmplitudeWeights),
                                 CodeTable(kAmplitudeDifferenceWeights),
                                 CodeTable(kPhaseDifferenceWeights),
                                 {CodeTable(kPositionWeights[0]), CodeTable(kPositionWeights[1]),
                                  CodeTable(kPositionWeights[2]), CodeTable(kPositionWeights[3]),
                                  CodeTable(kPositionWeights[4])}};
  return tables;
}

}  // namespace audio::qdm2
