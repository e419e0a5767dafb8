#include "runtime/resource_chain.h"

#include <gtest/gtest.h>

#include "runtime/paths.h"
#include "support/program_testing.h"
#include "win32/dialogs.h"

namespace {

std::vector<HMODULE> asked;
HMODULE answering = nullptr;

INT_PTR RecordDialog(HINSTANCE module, const wchar_t*, LPARAM) {
  asked.push_back(module);
  return module == answering && answering ? 42 : -1;
}

}  // namespace

TEST(ResourceChain, SearchesResourceLibrariesThenTheModule) {
  const HMODULE module = GetModuleHandleA(nullptr);
  dialogBoxHandler = RecordDialog;
  asked.clear();
  EXPECT_EQ(ResourceChainDialogBox(module, L"1", nullptr, nullptr, 0), -1);
  EXPECT_EQ(asked, std::vector<HMODULE>({module})) << "without a chain the module alone";

  ReleaseResourceChain(module);  // nothing to release yet
  EXPECT_TRUE(InitResourceChain(module, kLoadPlainLibrary | kLoadLocalizedLibrary));
  EXPECT_FALSE(InitResourceChain(module, 0)) << "it has its chain";
  EXPECT_EQ(ResourceChainCount(module), 2);
  EXPECT_EQ(ResourceChainModule(module, 0), module);
  EXPECT_EQ(ResourceChainModule(module, 1), nullptr);
  EXPECT_EQ(ResourceChainModule(module, 2), nullptr);

  asked.clear();
  EXPECT_EQ(ResourceChainDialogBox(module, L"1", nullptr, nullptr, 0), -1);
  EXPECT_EQ(asked, std::vector<HMODULE>({module, nullptr, module}));
  asked.clear();
  answering = module;
  EXPECT_EQ(ResourceChainDialogBox(module, L"1", nullptr, nullptr, 0), 42);
  EXPECT_EQ(asked.size(), 1u);

  ReleaseResourceChain(module);
  EXPECT_FALSE(ResourceChainIsReady(module));
  EXPECT_EQ(ResourceChainCount(module), 0);
  dialogBoxHandler = nullptr;

  // The same with resource libraries beside the program: the localized one comes first.
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
  const std::string name = program.filename();
  const std::filesystem::path resources = program.string() + ".Resources";
  const std::filesystem::path any = ProgramFolder() / "test_hosts/current/Lumetra.lms";
  setenv("LANG", "C.UTF-8", 1);
  std::filesystem::create_directories(resources / "en.lproj");
  std::filesystem::copy_file(any, resources / (name + ".dll"),
                             std::filesystem::copy_options::overwrite_existing);
  std::filesystem::copy_file(any, resources / "en.lproj" / (name + "Localized.dll"),
                             std::filesystem::copy_options::overwrite_existing);

  EXPECT_TRUE(InitResourceChain(module, kLoadPlainLibrary | kLoadLocalizedLibrary));
  EXPECT_EQ(ResourceChainCount(module), 4);
  EXPECT_EQ(BaseFileName(ModulePath(ResourceChainModule(module, 0))), name + "Localized.dll");
  EXPECT_EQ(BaseFileName(ModulePath(ResourceChainModule(module, 1))), name + ".dll");
  EXPECT_EQ(ResourceChainModule(module, 2), module);
  ReleaseResourceChain(module);
  std::filesystem::remove_all(resources);
}
