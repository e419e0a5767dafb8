#pragma once

#include <cstdio>

#include "support/types.h"

// The files that clients have open, by the references that they hold.
i16 AddOpenFile(std::FILE* file);
std::FILE* FindOpenFile(i16 fileRef);  // null when it is not open
void RemoveOpenFile(i16 fileRef);
