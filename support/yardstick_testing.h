#pragma once

// Other people's codecs and tools, against which tests measure ours, are there on Linux only. On
// Windows a test runs until it needs one, and then ends as skipped.

[[noreturn]] void SkipForLackOf(const char* yardstick);

// For a test that reaches one through the host.
inline void NeedLinuxFor([[maybe_unused]] const char* yardstick) {
#ifdef _WIN32
  SkipForLackOf(yardstick);
#endif
}
