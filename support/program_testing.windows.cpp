/*
 * Runs a program without a shell: RunProgram quotes the arguments into one command line,
 * RunToItsEnd starts it and waits, and the output is then read back from a file in a temporary
 * folder.
 */
#include "support/program_testing.h"

#include <windows.h>

#include <fstream>
#include <iterator>

#include "support/temporary_folder.h"
#include "support/yardstick_testing.h"

namespace {

constexpr DWORD kPatienceInMilliseconds = 120'000;

// The C runtime takes backslashes as they are, except in front of a quotation mark.
std::string AsArgument(const std::string& text) {
  std::string word = "\"";
  std::size_t backslashes = 0;
  for (const char c : text) {
    // The backslashes just before a quotation mark are doubled, and one more escapes the mark:
    // a\"b becomes a\\\"b.
    if (c == '"') word.append(backslashes + 1, '\\');
    backslashes = c == '\\' ? backslashes + 1 : 0;
    word += c;
  }
  // Doubled here too, or the last backslash would escape the closing mark.
  return word.append(backslashes, '\\') + '"';
}

// The command is taken as a copy because CreateProcessW may write into the text it is given.
int RunToItsEnd(std::wstring command, const std::filesystem::path& folder, HANDLE output) {
  STARTUPINFOW start{};
  start.cb = sizeof start;
  start.dwFlags = STARTF_USESTDHANDLES;
  start.hStdOutput = start.hStdError = output;
  PROCESS_INFORMATION process;
  if (!CreateProcessW(nullptr, command.data(), nullptr, nullptr, TRUE, DETACHED_PROCESS, nullptr,
                      absolute(folder).c_str(), &start, &process))
    return -1;
  DWORD code = -1;
  if (WaitForSingleObject(process.hProcess, kPatienceInMilliseconds) == WAIT_OBJECT_0)
    GetExitCodeProcess(process.hProcess, &code);
  else
    TerminateProcess(process.hProcess, code);
  CloseHandle(process.hThread);
  CloseHandle(process.hProcess);
  return std::max(static_cast<int>(code), -1);  // crashes have codes from 0x80000000 on
}

}  // namespace

// The output goes to a file: processes that the system starts on the way would hold a pipe open.
ProgramResult RunProgram(const std::filesystem::path& program,
                         const std::vector<std::string>& arguments,
                         const std::filesystem::path& folder) {
  std::string command = AsArgument(PathText(program) + ".exe");
  for (const std::string& argument : arguments) command.append(" ").append(AsArgument(argument));

  const TemporaryFolder temporary;
  // TRUE lets the child inherit the handle; without that it could not write to the file.
  SECURITY_ATTRIBUTES inherited{sizeof inherited, nullptr, TRUE};
  const HANDLE output = CreateFileW((temporary / "output").c_str(), GENERIC_WRITE, FILE_SHARE_READ,
                                    &inherited, CREATE_NEW, 0, nullptr);
  const int code = RunToItsEnd(PathOf(command), folder, output);
  // Closed before the temporary folder goes, as Windows would keep an open file.
  CloseHandle(output);
  // Opened as text, which turns "\r\n" into "\n".
  std::ifstream text(temporary / "output");
  return {code, {std::istreambuf_iterator<char>(text), {}}};
}

ProgramResult RunCommand(const std::string&) { SkipForLackOf("the tools of Linux"); }
