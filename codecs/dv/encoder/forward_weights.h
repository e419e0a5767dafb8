#pragma once

#include "support/types.h"

// The weights of IEC 61834-2 for the coefficients of the forward DCT, with the factors that its
// butterflies leave out.
namespace dv {

// By DctMode, vertical and horizontal frequency; horizontal frequencies 5 to 7 have one weight.
inline constexpr i16 kForwardWeights[2][8][6] = {{{8191, 22289, 19777, 17339, 14335, 16383},
                                                  {22289, 30321, 26905, 23587, 19503, 22289},
                                                  {19777, 26905, 23873, 20929, 17305, 19777},
                                                  {17339, 23587, 20929, 18349, 15171, 17339},
                                                  {14335, 19503, 17305, 15171, 12544, 14335},
                                                  {16383, 22289, 19777, 17339, 14335, 16383},
                                                  {16383, 22289, 19777, 17339, 14335, 16383},
                                                  {16383, 22289, 19777, 17339, 14335, 16383}},
                                                 {{8191, 22289, 19777, 17339, 14335, 16383},
                                                  {11585, 15760, 13985, 12260, 10137, 11585},
                                                  {14335, 19503, 17305, 15171, 12544, 14335},
                                                  {23170, 31521, 27969, 24520, 20274, 23170},
                                                  {16383, 22289, 19777, 17339, 14335, 16383},
                                                  {11585, 15760, 13985, 12260, 10137, 11585},
                                                  {14335, 19503, 17305, 15171, 12544, 14335},
                                                  {23170, 31521, 27969, 24520, 20274, 23170}}};

// A weighted coefficient is the product shifted right by this many bits.
inline constexpr int kForwardWeightShift[2] = {19, 18};

}  // namespace dv
