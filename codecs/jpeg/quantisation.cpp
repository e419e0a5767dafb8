/*
 * Derives quantisation tables from a quality setting and prepares them for the forward DCT. The
 * quality first becomes a divisor, from which either table builder scales the same base tables;
 * the RTP builder takes the detour over a whole quality factor, so its steps can differ. A
 * finished table is then turned into 16-bit multipliers, which replace division.
 */
#include "codecs/jpeg/quantisation.h"

#include <algorithm>

#include "codecs/jpeg/standard_tables.h"

namespace jpeg {
namespace {

template <class Scale>
QuantTables ScaleBaseTables(Scale scale) {
  QuantTables tables;
  for (int i = 0; i < 64; ++i) {
    tables[0][i] = static_cast<u8>(scale(kLuminanceQuantBase[i]));
    tables[1][i] = static_cast<u8>(scale(kChrominanceQuantBase[i]));
  }
  return tables;
}

}  // namespace

u32 QualityToQuantDivisor(u32 quality) {
  // The cube fits 32 bits for qualities up to 1024.
  return quality == 1024 ? 0 : (quality * quality * quality >> 18) + 127;
}

QuantTables BuildQuantTables(u32 divisor) {
  if (divisor == 0) {
    QuantTable finest;
    finest.fill(1);
    finest[0] = 2;
    return {finest, finest};
  }
  // Adding 1 keeps a step from being 0. With the divisor 127 a base of 16 gives 32 + 1 = 33.
  return ScaleBaseTables([divisor](int base) { return base * 256 / divisor + 1; });
}

QuantTables BuildRtpQuantTables(u32 divisor) {
  int factor = 99;
  if (divisor != 0) {
    // The divisor 639 gives 40 percent, hence factor 80, which the next step turns back into a
    // scale of 40.
    const int percent = static_cast<int>(25600 / divisor);
    factor = percent <= 100 ? 100 - percent / 2 : 5000 / percent;
  }
  const int scale = factor < 50 ? 5000 / factor : 2 * (100 - factor);
  return ScaleBaseTables(
      [scale](int base) { return std::clamp((base * scale + 50) / 100, 1, 255); });
}

QuantMultipliers ScaleQuantTablesForFdct(const QuantTable& table) {
  // cos(k pi / 16) / 4, with cos(pi / 4) / 4 for k = 0: what ForwardDct8x8 leaves out in each
  // direction.
  constexpr f64 kCosines[8] = {0.1767766952966369,  0.2451963201008076, 0.23096988312782168,
                               0.2078674030756363,  0.1767766952966369, 0.2078674030756363,
                               0.23096988312782168, 0.2451963201008076};
  std::array<u32, 64> exact;
  for (int row = 0; row < 8; ++row)
    for (int column = 0; column < 8; ++column)
      exact[row * 8 + column] = static_cast<u32>(
          kCosines[row] * (kCosines[column] * 4 * (1 << 28)) / table[row * 8 + column]);

  // As many bits as 16-bit multipliers hold.
  const u32 largest = *std::ranges::max_element(exact);
  // Starts at 1 because the rounding term needs a bit below the cut. A table of ones needs a drop
  // of 10, hence a shift of 19.
  int drop = 1;
  while ((largest + (1u << (drop - 1))) >> drop > 65535) ++drop;

  QuantMultipliers scaled;
  scaled.shift = 29 - drop;
  for (int i = 0; i < 64; ++i)
    scaled.multipliers[i] = static_cast<u16>((exact[i] + (1u << (drop - 1))) >> drop);
  return scaled;
}

}  // namespace jpeg
