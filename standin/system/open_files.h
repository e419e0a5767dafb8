#pragma once

#include <cstdio>

#include "support/types.h"

// The file behind a reference from HostFileOpen; null when it is not open.
std::FILE* FindOpenFile(i16 fileRef);
