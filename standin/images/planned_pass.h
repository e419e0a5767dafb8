#pragma once

#include "support/types.h"

// A pass as a test has compression sessions want it.
struct PlannedPass {
  u32 flags = 0;          // PassFlag
  i32 queries = 1;        // the last one of so many tells its flags
  Fixed share = 0;        // 'rpct'; 0 = the codec lacks it
  i32 displayOffset = 0;  // of its frames
};
