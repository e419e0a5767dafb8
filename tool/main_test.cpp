/*
 * Runs the built program and checks exit codes and output for help, for a mistyped command and for
 * an answer that cannot be written.
 */
#include <gtest/gtest.h>

#include "support/program_testing.h"

TEST(LumetraCommand, HelpsThoseWhoAskAndThoseWhoMistype) {
  const ProgramResult unknown = RunLumetra("hepl");
  EXPECT_EQ(unknown.code, 2);
  EXPECT_TRUE(unknown.output.starts_with("lumetra: hepl: there is no such command\nUsage:"));
  for (const char* name : {"help", "--help", "export --help"}) {
    EXPECT_EQ(RunLumetra(name).code, 0);
    // Dropping stderr shows that help which was asked for goes to stdout.
    const std::string command = Quote(ProgramFolder() / "lumetra") + ' ' + name + " 2>/dev/null";
    EXPECT_TRUE(RunCommand(command).output.starts_with("Usage:\n")) << name;
  }
}

TEST(LumetraCommand, AnAnswerThatCannotBeWrittenIsNoSuccess) {
  for (const char* name : {"help", "components", "export --help"}) {
    // The order of the redirections matters: stderr joins the captured output first, then stdout
    // alone goes to the device that refuses every write.
    const ProgramResult result =
        RunCommand(Quote(ProgramFolder() / "lumetra") + ' ' + name + " 2>&1 >/dev/full");
    EXPECT_EQ(result.code, 1) << name;
    EXPECT_EQ(result.output, "lumetra: the answer: cannot be written\n");
  }
}
