/*
 * Looks up the first argument in a table of commands, runs the one it finds and turns the result
 * into the exit code of the process. Help is answered before the host is asked for, so it also
 * works where the host cannot be loaded. An exit code of 2 stands for wrong usage and brings the
 * usage text to stderr. What goes to stdout ends in ToldWith, which closes that stream, so nothing
 * may be printed there afterwards.
 */
#include <algorithm>
#include <cstdio>
#include <exception>
#include <span>

#include "host/memory.h"
#include "tool/commands.h"
#include "tool/files.h"
#include "tool/interrupts.h"
#include "tool/reasons.h"

namespace {

struct Command {
  std::string_view name;
  std::string usage;
  int (*run)(int count, char** arguments);
};

const Command kCommands[] = {
    // Help has to work without the host, which knows the extensions.
    {"export",
     "lumetra export IN OUT [--video CODE] [--quality 0..1024] [--sound CODE] [--fps N]\n"
     "      [--system ntsc|pal]\n"
     "    compresses a movie anew; OUT's extension says which kind of file it becomes:\n"
     "    .aif .au .avi .dv .flc .jpg .lml .mov .png .sfil .wav\n"
     "    `lumetra components` lists the codes, of video as 'imco' and of sound as 'scom'",
     ExportFile},
    {"demo", "lumetra demo OUT.mov\n    exports ten seconds of picture and sound that it makes up",
     ExportDemo},
    {"components",
     "lumetra components\n    what is registered, each opened and asked for its version",
     ListComponents},
    {"convert",
     "lumetra convert IN.ppm OUT.jpg [--quality 0..1024]\n    a picture as JPEG; quality 512 when "
     "left out",
     ConvertPicture},
    {"movie",
     "lumetra movie OUT.mov PICTURE.ppm... [--fps 25] [--sound SOUND.wav] [--timecode "
     "10:00:00:00]\n    a movie of "
     "uncompressed pictures and sound",
     MakeMovie},
    {"info", "lumetra info FILE\n    a line for the movie, and one for each track", DescribeMovie},
    {"frame", "lumetra frame FILE SECONDS OUT.ppm\n    what a movie shows at that time", ShowFrame},
    {"dialog", DialogUsage(), ShowDialog},
};

void PrintUsage(std::FILE* to, std::span<const Command> commands = kCommands) {
  std::fputs("Usage:\n", to);
  for (const Command& command : commands) std::fprintf(to, "  %s\n", command.usage.c_str());
}

// What a command has begun is removed on the way here.
int Run(const Command& command, int count, char** arguments) {
  try {
    return command.run(count, arguments);
  } catch (const std::exception&) {  // for want of memory, or a length that nothing can have
    return Fail(command.name, ReasonOf(kOutOfMemory));
  }
}

// Something that nobody could read is no success; a failure has told of itself. What is still in
// the buffer goes out here.
int ToldWith(int code) {
  // A full disk may show only when the buffer is flushed, so closing counts as a write too. A
  // command that failed with 1 or 2 keeps its code, and only a 0 becomes the code of this failure.
  const bool told = !std::ferror(stdout) && std::fclose(stdout) == 0;
  return told || code != 0 ? code : Fail("the answer", "cannot be written");
}

}  // namespace

int main(int count, char** arguments) {
  const std::string_view name = count > 1 ? arguments[1] : "";
  if (name == "help" || name == "--help") {
    PrintUsage(stdout);
    return ToldWith(0);
  }
  const auto command = std::ranges::find(kCommands, name, &Command::name);
  if (command == std::end(kCommands)) {
    if (count > 1) Fail(name, "there is no such command");
    PrintUsage(stderr);
    return 2;
  }
  // The pointer arguments + 2 is in range: without a command the name is empty, matches no entry
  // and has returned above. The word counts at any place, even where an option expects its value.
  if (std::find(arguments + 2, arguments + count, std::string_view("--help")) !=
      arguments + count) {
    PrintUsage(stdout, {&*command, 1});
    return ToldWith(0);
  }
  if (HostMemoryErrorA() == kHostNotBound)
    return Fail("the host, Lumetra.lms, cannot be found or loaded",
                "on Windows the registry value LMSysDir names its folder");
  const int code = Run(*command, count - 2, arguments + 2);
  if (code == 2) PrintUsage(stderr, {&*command, 1});
  const int answer = ToldWith(code);
  // Comes after stdout is closed, so the buffered answer is out whatever happens here.
  EndByInterrupt();
  return answer;
}
