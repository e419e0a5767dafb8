#pragma once

#include "codecs/jpeg/quantisation.h"
#include "support/types.h"

namespace jpeg {

// Two 8 x 8 blocks side by side, rows from top to bottom. As samples: twice the 8-bit value,
// centred on zero.
struct alignas(32) BlockPair {
  i16 rows[8][16];
};

// A block ready for entropy coding: quantised, in zigzag order, held to -1023 to 1023.
struct alignas(32) QuantisedBlock {
  i16 coefficients[64];
  u64 nonZero;  // bit k tells whether coefficient k is not 0
};

// Transforms both blocks in place. A result is the true DCT coefficient x 2, divided by 4 and by
// the two cosines that ScaleQuantTablesForFdct puts back. Samples of up to 300 keep it in 16 bits.
void ForwardDct8x8(BlockPair& blocks);

// Transforms and quantises samples. The answer is the fastest form that this processor can run.
using TransformRoutine = void (*)(const BlockPair& samples, const QuantMultipliers& quantiser,
                                  QuantisedBlock (&blocks)[2]);
TransformRoutine PickTransformRoutine();

void TransformPlain(const BlockPair&, const QuantMultipliers&, QuantisedBlock (&)[2]);
void TransformAvx2(const BlockPair&, const QuantMultipliers&, QuantisedBlock (&)[2]);

}  // namespace jpeg
