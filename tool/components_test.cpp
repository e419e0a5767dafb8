#include <gtest/gtest.h>

#include "support/program_testing.h"
#include "support/temporary_folder.h"

TEST(ComponentsCommand, ListsWhatIsThereAndSaysWhatIsMissing) {
  const auto [code, text] = RunCommand(Quote(ProgramFolder() / "lumetra") + " components 2>&1");
  EXPECT_EQ(code, 0);
  EXPECT_NE(text.find("imco jpeg     brnl  version 00030035  JPEG\n"), std::string::npos) << text;

  const TemporaryFolder alone;
  const auto run = [&] { return RunCommand(Quote(alone / "lumetra") + " components 2>&1"); };
  copy(ProgramFolder() / "lumetra", alone / "lumetra");
  const ProgramResult withoutHost = run();
  EXPECT_EQ(withoutHost.code, 1);
  EXPECT_NE(withoutHost.output.find("Lumetra.lms, cannot be found"), std::string::npos);
  copy(ProgramFolder() / "Lumetra.lms", alone / "Lumetra.lms");
  EXPECT_NE(run().output.find("no component library"), std::string::npos);
}
