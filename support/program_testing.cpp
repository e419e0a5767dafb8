/*
 * Splits text at white space into arguments, whatever quotation marks it holds, and quotes paths
 * for the shell.
 */
#include "support/program_testing.h"

#include <iterator>
#include <sstream>

ProgramResult RunLumetra(const std::string& arguments, const std::filesystem::path& folder) {
  return RunProgram(ProgramFolder() / "lumetra", Words(arguments), folder);
}

std::string Quote(const std::filesystem::path& path) {
  std::string word = "'";
  // A quotation mark closes the word, stands escaped, and opens it again.
  for (const char c : PathText(path)) word += c == '\'' ? "'\\''" : std::string(1, c);
  return word + "'";
}

std::vector<std::string> Words(const std::string& text) {
  std::istringstream stream(text);
  return {std::istream_iterator<std::string>(stream), {}};
}
