#pragma once

// Marks a function or value that a library exports under its plain name. The library's list of
// exports (runtime/exports.txt, standin/exports.txt) must name it too.
#ifdef _WIN32
#define EXPORTED extern "C"
#else
#define EXPORTED extern "C" __attribute__((visibility("default")))
#endif
