#pragma once

#include <vector>

#include "support/types.h"

// A file NAME_fuzz.cpp defines both. The first is libFuzzer's own entry: it takes any bytes, and a
// crash, a hang or a trap is a fault. The second gives sound inputs, from which libFuzzer starts
// and which the test runs damage.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size);
std::vector<std::vector<u8>> FuzzSeeds();
