#include "runtime/resource_chain.h"

#include <gtest/gtest.h>

#include "support/program_testing.h"
#include "support/temporary_folder.h"

namespace {

INT_PTR CALLBACK TellTitleAndEnd(HWND dialog, UINT message, WPARAM, LPARAM title) {
  if (message != WM_INITDIALOG) return FALSE;
  char text[32] = {};
  GetWindowTextA(dialog, text, sizeof text);
  *reinterpret_cast<std::string*>(title) = text;
  return EndDialog(dialog, IDOK);
}

std::string TitleOfDialog(HMODULE module, int number) {
  std::string title = "none";
  ResourceChainDialogBox(module, MAKEINTRESOURCEW(number), nullptr, TellTitleAndEnd,
                         reinterpret_cast<LPARAM>(&title));
  return title;
}

}  // namespace

TEST(ResourceChain, RunsADialogFromTheFirstResourceLibraryThatHasIt) {
  const TemporaryFolder folder;
  const std::filesystem::path built = ProgramFolder() / "test_hosts",
                              resources = folder / "Library.Resources";
  create_directories(resources / "en.lproj");
  copy_file(built / "current/Lumetra.lms", folder / "Library.lmx");
  copy_file(built / "plain_dialogs.dll", resources / "Library.dll");
  copy_file(built / "localized_dialogs.dll", resources / "en.lproj/LibraryLocalized.dll");
  const HMODULE module = LoadLibraryW((folder / "Library.lmx").c_str());
  ASSERT_TRUE(module);

  EXPECT_TRUE(InitResourceChain(module, kLoadPlainLibrary | kLoadLocalizedLibrary));
  EXPECT_EQ(TitleOfDialog(module, 1), "localized");
  EXPECT_EQ(TitleOfDialog(module, 2), "plain");
  EXPECT_EQ(TitleOfDialog(module, 3), "none");
  ReleaseResourceChain(module);
  EXPECT_EQ(TitleOfDialog(module, 1), "none");
  FreeLibrary(module);
}
