/*
 * Takes the bytes from the highest down, so 0x4A504547 gives JPEG.
 */
#include "support/code_text.h"

#include <algorithm>
#include <cstdio>

std::string CodeText(FourCC code) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(code >> shift);
  // One unprintable byte turns the whole code into digits.
  if (std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; })) return text;
  char digits[9];
  std::snprintf(digits, sizeof digits, "%08X", static_cast<unsigned>(code));
  return digits;
}
