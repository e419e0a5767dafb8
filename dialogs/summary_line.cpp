/*
 * Builds a line with one replacement at most; a pattern without the mark is kept whole.
 */
#include "dialogs/summary_line.h"

std::string ReplaceCaretZero(std::string_view pattern, std::string_view value) {
  std::string line(pattern);
  if (const std::size_t at = line.find("^0"); at != std::string::npos) line.replace(at, 2, value);
  return line + '\r';
}
