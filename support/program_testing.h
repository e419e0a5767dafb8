#pragma once

#include <cstdio>
#include <filesystem>
#include <string>

// For tests that run a program of the build.

struct ProgramResult {
  int code;  // -1 for a program that did not end by itself
  std::string output;
};

// The folder of the programs, the running test's own among them.
inline std::filesystem::path ProgramFolder() {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path();
}

// A path as one word of a command.
inline std::string Quote(const std::filesystem::path& path) { return "'" + path.native() + "'"; }

// Runs a command of the shell and answers its exit code and what it printed.
inline ProgramResult RunCommand(const std::string& command) {
  std::FILE* output = popen(command.c_str(), "r");
  std::string text;
  for (int c; (c = std::fgetc(output)) != EOF;) text += static_cast<char>(c);
  const int status = pclose(output);
  return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, text};
}
