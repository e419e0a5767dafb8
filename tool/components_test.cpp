/*
 * Runs the built program and checks, by exit code and text, that it lists its components and names
 * what it misses when the host or the component library is absent.
 */
#include <gtest/gtest.h>

#include "support/program_testing.h"
#include "support/temporary_folder.h"

TEST(ComponentsCommand, ListsWhatIsThere) {
  const auto [code, text] = RunLumetra("components");
  EXPECT_EQ(code, 0);
  EXPECT_NE(text.find("imco jpeg     brnl  version 00030035  JPEG\n"), std::string::npos) << text;
}

// On Windows the registry leads to the host, wherever the command lies.
#ifndef _WIN32
TEST(ComponentsCommand, SaysWhatIsMissingBesideIt) {
  const TemporaryFolder alone;
  const auto run = [&] { return RunProgram(alone / "lumetra", {"components"}); };
  // The folder gains one file at a time, so the second run gets past the first complaint.
  copy(ProgramFolder() / "lumetra", alone / "lumetra");
  const ProgramResult withoutHost = run();
  EXPECT_EQ(withoutHost.code, 1);
  EXPECT_NE(withoutHost.output.find("Lumetra.lms, cannot be found"), std::string::npos);
  copy(ProgramFolder() / "Lumetra.lms", alone / "Lumetra.lms");
  EXPECT_NE(run().output.find("no component library"), std::string::npos);
}
#endif
