#pragma once

#include "support/types.h"

// All by an index or a quality from 0 to 100.
namespace svq1 {

// The bits over the budget at which the scale is 16 times a sample's mean error. Between every
// tenth, and those of 1, 17, 25 and 75, they rise in equal ratios.
inline constexpr i32 kRateConstants[] = {
    7500,    8000,    8728,    9522,    10389,   11334,   12366,   13491,   14718,   16058,
    17519,   19094,   20810,   22680,   24718,   26940,   29361,   32000,   34996,   38273,
    41856,   45566,   49605,   54002,   58789,   64000,   67654,   71517,   75601,   79918,
    84481,   89305,   94404,   99795,   105493,  111517,  117884,  124615,  131731,  139253,
    147204,  155579,  164431,  173786,  183674,  194124,  205169,  216842,  229180,  242219,
    256000,  263196,  270595,  278201,  286021,  294061,  302327,  310826,  319563,  328546,
    337781,  347276,  357038,  367074,  377393,  388001,  398908,  410121,  421650,  433502,
    445688,  458225,  471115,  484367,  497992,  512000,  577180,  650657,  733489,  826865,
    932128,  1050792, 1184563, 1335363, 1505360, 1697000, 1913035, 2156573, 2431115, 2740606,
    3089498, 3482805, 3926181, 4426001, 4989451, 5624630, 6340670, 7147865, 8057820, 9083616,
    10240000};

// Equal steps between every tenth, in whole hundredths.
constexpr f32 Between(const int (&hundredths)[11], int index) {
  const int below = index / 10, step = index % 10;
  const int rise = step == 0 ? 0 : (hundredths[below + 1] - hundredths[below]) * step;
  return static_cast<f32>((hundredths[below] * 10 + rise + 5) / 10) / 100;
}

constexpr f32 ScaleOfQuality(int quality) {
  return Between({1000, 583, 362, 233, 155, 109, 80, 59, 41, 25, 0}, quality);
}

constexpr f32 ScaleCap(int index) {
  return Between({1500, 1145, 874, 667, 514, 407, 323, 259, 210, 171, 142}, index);
}

}  // namespace svq1
