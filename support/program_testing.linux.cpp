/*
 * Runs programs through the shell: RunProgram builds a line of quoted words, and RunCommand
 * collects the output and the exit code.
 */
#include "support/program_testing.h"

#include <sys/wait.h>

#include <cstdio>

ProgramResult RunProgram(const std::filesystem::path& program,
                         const std::vector<std::string>& arguments,
                         const std::filesystem::path& folder) {
  // exec puts the program in the shell's place, so a signal that ends it gives -1 and not an exit
  // code of the shell.
  std::string command = "cd " + Quote(folder) + " && exec " + Quote(program);
  for (const std::string& argument : arguments) command.append(" ").append(Quote(argument));
  return RunCommand(command + " 2>&1");
}

ProgramResult RunCommand(const std::string& command) {
  std::FILE* output = popen(command.c_str(), "r");
  std::string text;
  for (int c; (c = std::fgetc(output)) != EOF;) text += static_cast<char>(c);
  const int status = pclose(output);
  return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, text};
}
