#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "os/files.h"
#include "os/libraries.h"

// For tests that run other programs.

struct ProgramResult {
  int code;  // -1 for a program that did not end by itself
  std::string output;
};

// The folder of the build's programs, the running test's own among them.
inline std::filesystem::path ProgramFolder() { return OwnFolder(); }

// Runs a program of the build in a folder, on every system: its path has no ".exe". The output
// holds its complaints too, in lines that end in "\n".
ProgramResult RunProgram(const std::filesystem::path& program,
                         const std::vector<std::string>& arguments,
                         const std::filesystem::path& folder = ".");

// The command `lumetra` with arguments that spaces divide, as "convert a.ppm a.jpg".
ProgramResult RunLumetra(const std::string& arguments, const std::filesystem::path& folder = ".");

// Runs a command of the Linux shell, for tools such as sox. On Windows the test ends here as
// skipped.
ProgramResult RunCommand(const std::string& command);

// A path as one word of such a command.
std::string Quote(const std::filesystem::path& path);

// The words of a text that spaces divide.
std::vector<std::string> Words(const std::string& text);
