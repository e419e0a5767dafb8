#pragma once

#include <span>
#include <string>

#include "support/types.h"

// Both builds make the same bytes of the same input. `./test windows` first runs the tests whose
// name holds "SameOnBothBuilds" on Linux, where this call keeps the bytes in the folder that
// LUMETRA_LINUX_BYTES names; on Windows it expects those. The name tells a test's results apart.
void ExpectSameOnBothBuilds(const std::string& name, std::span<const u8> bytes);
