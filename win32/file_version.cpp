#include "support/exported.h"
#include "support/types.h"

// Gives the library that it is linked into the version that versions.cpp reads. The build defines
// FILE_VERSION as four numbers.

constexpr u32 kVersion[] = {FILE_VERSION};
EXPORTED const u32 LumetraFileVersion[2] = {kVersion[0] << 16 | kVersion[1],
                                            kVersion[2] << 16 | kVersion[3]};
