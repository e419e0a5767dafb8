/*
 * Tabulates what each 8-bit value of red, green and blue adds to luma, Cb and Cr, after bringing
 * the value to a gamma of 2.2.
 */
#include "codecs/dv/encoder/colour_tables.h"

#include <cmath>

namespace dv {
namespace {

constexpr Fixed kVideoGamma = 0x23333;  // 2.2

}  // namespace

ColourTables BuildColourTables(Fixed gamma) {
  ColourTables tables;
  for (int value = 0; value < 256; ++value) {
    const double corrected =
        gamma == kVideoGamma
            ? value
            : 255 * std::pow(value / 255.0, static_cast<double>(gamma) / kVideoGamma);
    const auto share = [&](double luma, double cb, double cr) {
      return ColourTables::Share{static_cast<u16>(luma * corrected),
                                 static_cast<i16>(cb * corrected), static_cast<i16>(cr * corrected),
                                 0};
    };
    // The luma factors add up to 219.8528, so white gives about 56062, which fits a u16.
    tables.red[value] = share(65.7408, -37.9392, 112.4352);
    tables.green[value] = share(129.0496, -74.496, -94.1568);
    tables.blue[value] = share(25.0624, 112.4352, -18.2784);
  }
  return tables;
}

}  // namespace dv
