#pragma once

// libjpeg is the yardstick of tests and benchmarks, and decodes for the stand-in host; the library
// itself does without it. Its header needs the declarations of the other one.
// clang-format off
#include <cstdio>
#include <jpeglib.h>
// clang-format on
