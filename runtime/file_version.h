#pragma once

#include "support/types.h"

struct FileVersion {
  u32 mostSignificant = 0;   // major << 16 | minor
  u32 leastSignificant = 0;  // build << 16 | private
};

// The version that a library file says it has, zeros when it says nothing.
FileVersion ReadFileVersion(const char* path);

// major << 24 | minor << 16 | build << 8 | private, each as its low eight bits.
constexpr u32 PackFileVersion(FileVersion version) {
  return (version.mostSignificant >> 16 & 0xFF) << 24 | (version.mostSignificant & 0xFF) << 16 |
         (version.leastSignificant >> 16 & 0xFF) << 8 | (version.leastSignificant & 0xFF);
}
