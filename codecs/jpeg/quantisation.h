#pragma once

#include <array>

#include "support/types.h"

namespace jpeg {

using QuantTable = std::array<u8, 64>;          // step sizes from 1 up, in natural order
using QuantTables = std::array<QuantTable, 2>;  // luminance, chrominance

// 0 for the best quality (1024), otherwise 127 (quality 0) to 4211: the larger, the finer the
// steps.
u32 QualityToQuantDivisor(u32 quality);

QuantTables BuildQuantTables(u32 divisor);

// The tables that an RTP receiver derives from the quality factor in the packet header (RFC 2435),
// with the factor nearest to the divisor.
QuantTables BuildRtpQuantTables(u32 divisor);

// A table in the form that quantises the output of ForwardDct8x8, which it also scales: coefficient
// c becomes (multiplier x c + half) >> shift, in natural order.
struct QuantMultipliers {
  alignas(16) std::array<u16, 64> multipliers;
  int shift;  // 19 to 27, so that only the upper 16 bits of the product matter
};

QuantMultipliers ScaleQuantTablesForFdct(const QuantTable& table);

}  // namespace jpeg
