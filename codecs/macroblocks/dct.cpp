/*
 * Both transforms go to their AVX2 form if the processor has it; otherwise they widen the block to
 * 32-bit values, run one pass along the rows and one along the columns, and narrow the results.
 * The tests want both forms equal to the last bit, so a change of rounding or order here needs its
 * twin there.
 */
#include "codecs/macroblocks/dct.h"

#include <algorithm>
#include <cmath>

#include "codecs/macroblocks/dct_passes.h"
#include "support/cpu.h"

namespace macroblocks {
namespace {

// How far the values of a line lie apart.
constexpr int kAlongRow = 1, kAlongColumn = 8;

template <int Step, auto Pass, class T>
void ForEachLine(std::array<T, 64>& values) {
  constexpr int lineStep = 8 / Step;
  for (int line = 0; line < 8; ++line) {
    T x[8];
    for (int i = 0; i < 8; ++i) x[i] = values[line * lineStep + i * Step];
    Pass(x);
    for (int i = 0; i < 8; ++i) values[line * lineStep + i * Step] = x[i];
  }
}

// Only the fraction's product needs rounding, halves away from zero: 100 at place 1 gives 18100 +
// 1.93, hence 18102.
i32 Weighted(f32 coefficient, int place) {
  const f32 fraction = coefficient * kInverseWeights.fraction[place];
  return static_cast<i32>(coefficient * kInverseWeights.whole[place]) +
         static_cast<i32>(fraction + std::copysign(0.5f, fraction));
}

}  // namespace

void ForwardDct(Block& block) {
  if (CpuLevel() >= Cpu::kAvx2) return ForwardDctAvx2(block);
  std::array<f32, 64> values;
  std::ranges::copy(block, values.begin());
  ForEachLine<kAlongRow, ForwardRowPass<f32>>(values);
  ForEachLine<kAlongColumn, ForwardColumnPass<f32>>(values);
  for (int i = 0; i < 64; ++i) block[i] = static_cast<i16>(values[i]);
}

void InverseDct(Block& block, PassOrder order) {
  if (CpuLevel() >= Cpu::kAvx2) return InverseDctAvx2(block, order);
  std::array<i32, 64> values;
  for (int i = 0; i < 64; ++i) values[i] = Weighted(block[i], i);
  // Just one of the two row passes runs, before or after the column pass that both orders share.
  if (order == PassOrder::kRowsFirst) ForEachLine<kAlongRow, InversePass<i32>>(values);
  ForEachLine<kAlongColumn, InversePass<i32>>(values);
  if (order == PassOrder::kColumnsFirst) ForEachLine<kAlongRow, InversePass<i32>>(values);
  for (int i = 0; i < 64; ++i)
    block[i] = static_cast<i16>((values[i] + kInverseHalf) >> kInverseBits);
}

}  // namespace macroblocks
