#pragma once

#include "codecs/jpeg/quantisation.h"
#include "support/types.h"

namespace jpeg {

// The rotations of the transform, as fractions of 2^15.
constexpr i16 kCosPi4 = 23170;    // cos(pi / 4)
constexpr i16 kTanPi8 = 13573;    // tan(pi / 8)
constexpr i16 kTanPi16 = 6518;    // tan(pi / 16)
constexpr i16 kTan3Pi16 = 21895;  // tan(3 pi / 16)

// Two 8 x 8 blocks side by side, rows from top to bottom. As samples: twice the 8-bit value,
// centred on zero.
struct alignas(32) BlockPair {
  i16 rows[8][16];
};

// A block ready for entropy coding: quantised, in zigzag order, held to -1023 to 1023.
struct alignas(16) QuantisedBlock {
  i16 coefficients[64];
  u64 nonZero;  // bit k tells whether coefficient k is not 0
};

// Transforms both blocks in place. A result is the true DCT coefficient x 2, divided by 4 and by
// the two factors that ScaleQuantTablesForFdct puts back. Samples of up to 300 keep it in 16 bits.
void ForwardDct8x8(BlockPair& blocks);

// Transforms and quantises samples. The answer is the fastest form that this processor can run.
using TransformRoutine = void (*)(const BlockPair& samples, const QuantMultipliers& quantiser,
                                  QuantisedBlock (&blocks)[2]);
TransformRoutine PickTransformRoutine();

void TransformPlain(const BlockPair&, const QuantMultipliers&, QuantisedBlock (&)[2]);
void TransformAvx2(const BlockPair&, const QuantMultipliers&, QuantisedBlock (&)[2]);

}  // namespace jpeg
