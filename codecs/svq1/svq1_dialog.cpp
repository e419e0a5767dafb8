#include "codecs/svq1/svq1_dialog.h"

namespace svq1 {

Status ShowFacts(Instance self) {
  constexpr i16 kResource = -18935, kOff = 20;
  const Fact facts[] = {
      {2, 1},
      {1, 9},  // frame and button
      {5, 2},
      {6, kOff},  // droppable frames
      {7, 3},
      {8, 6},  // cuts
      {9, 5},
      {10, 8},  // data rate
      {11, 11},
      {12, 12},  // sampling
      {13, 13},
      {14, 14},  // method
      {19, 4},
      {20, 7},  // sensitivity
      {21, 15},
      {22, kOff},  // refresh
      {25, 16},
      {26, kOff},  // least quality
      {23, 17},
      {24, 18},  // key frames' excess
      {15, 19},
      {16, kOff},  // dropping
      {17, 21},
      {18, kOff},  // checksums
      {27, 22},
      {28, kOff},  // header text
      {29, 10, "2.11.305"},
  };
  return RunFactsDialog(self, kResource, facts);
}

}  // namespace svq1
