#pragma once

#include "codecs/macroblocks/code_lists.h"

namespace macroblocks {

// ITU-T H.263, table of MVD: the codes of 0, -1, 1, -2, 2 ... 31, -32. H.261 has the same codes for
// the differences that it knows, and the first 33 for its macroblock addresses.
inline constexpr auto kVectorCodes = CodesInOrder<64>(
    {{1, 1}, {2, 3}, {2, 4}, {2, 5}, {2, 7}, {6, 8}, {6, 10}, {28, 11}, {12, 12}, {3, 13}});

// Of one component's difference from its predictor, which is wrapped to -32 to 31.
constexpr BitCode VectorCode(int difference) {
  const int wrapped = ((difference + 32) & 63) - 32;
  return kVectorCodes[wrapped < 0 ? -2 * wrapped - 1 : 2 * wrapped];
}

}  // namespace macroblocks
