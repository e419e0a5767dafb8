#pragma once

#include <array>

#include "support/types.h"

namespace macroblocks {

// 8 x 8 differences or coefficients, row by row.
struct alignas(16) Block : std::array<i16, 64> {};

// From samples or differences, -255 to 255, to the coefficients of the normalised DCT, truncated
// toward zero. They stay within -2040 to 2040.
void ForwardDct(Block& block);

// Products are truncated in the first pass, so the order shows in the last unit of a result.
enum class PassOrder { kRowsFirst, kColumnsFirst };

// From coefficients to samples or differences, rounded but not clipped. 32 bits hold what
// quantising leaves of ForwardDct's results, not any 64 values.
void InverseDct(Block& block, PassOrder order = PassOrder::kRowsFirst);

// What all samples become when the first coefficient is the only one.
constexpr int InverseDctOfFlat(int coefficient) {
  return coefficient < 0 ? -((4 - coefficient) >> 3) : (coefficient + 4) >> 3;
}

// The vector forms, which those above choose where they can.
void ForwardDctAvx2(Block& block);
void InverseDctAvx2(Block& block, PassOrder order);

}  // namespace macroblocks
