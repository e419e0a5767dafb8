#include "runtime/resource_files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "runtime/paths.h"
#include "runtime/resource_chain.h"
#include "support/temporary_folder.h"
#include "win32/dialogs.h"

namespace {

class ResourceFiles : public testing::Test {
 protected:
  void SetUp() override {
    std::string text = folder_.Path().string();
    std::replace(text.begin(), text.end(), '/', '\\');
    module_ = "Z:" + text + "\\Library.lmx";
    resources_ = "Z:" + text + "\\Library.Resources\\";
  }

  void MakeFile(const std::string& below) {
    const auto path = folder_ / "Library.Resources" / below;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << "x";
  }

  const TemporaryFolder folder_;
  std::string module_, resources_;
};

Status Find(const std::string& module, ResourceKind kind, bool english, std::string* path,
            std::size_t size = 255) {
  return FindResourceFile(module, size, ResourceExtension::Library, kind, english, path);
}

}  // namespace

TEST_F(ResourceFiles, LooksInTheFolderOfTheUsersLanguageThenInEnglish) {
  struct Case {
    const char *language, *folder;
  };
  std::string path;
  for (const Case& c : {Case{"de_DE.UTF-8", "de"}, Case{"zh_CN", "zh_CN"}, Case{"zh_SG", "zh_CN"},
                        Case{"zh_HK", "zh_TW"}, Case{"zh_TW", "zh_TW"}, Case{"pt_PT", "pt_PT"},
                        Case{"pt_BR", "pt"}, Case{"nn_NO", "nb"}, Case{"no_NO", "nb"}}) {
    setenv("LANG", c.language, 1);
    std::filesystem::remove_all(folder_ / "Library.Resources");
    MakeFile("en.lproj/LibraryLocalized.dll");
    EXPECT_EQ(Find(module_, ResourceKind::Localized, false, &path), kSuccess);
    EXPECT_EQ(path, resources_ + "en.lproj\\LibraryLocalized.dll") << c.language;

    MakeFile(std::string(c.folder) + ".lproj/LibraryLocalized.dll");
    EXPECT_EQ(Find(module_, ResourceKind::Localized, false, &path), kSuccess);
    EXPECT_EQ(path, resources_ + c.folder + ".lproj\\LibraryLocalized.dll") << c.language;
    EXPECT_EQ(Find(module_, ResourceKind::Localized, true, &path), kSuccess);
    EXPECT_EQ(path, resources_ + "en.lproj\\LibraryLocalized.dll") << "English is asked for";
  }
  setenv("LANG", "C.UTF-8", 1);
}

TEST_F(ResourceFiles, SaysWhatIsMissingOrTooLong) {
  std::string path;
  EXPECT_EQ(Find(module_, ResourceKind::Plain, false, &path), kFileNotFound);
  EXPECT_EQ(path, resources_ + "Library.dll");
  EXPECT_EQ(Find(module_, ResourceKind::Localized, false, &path), kFileNotFound);
  EXPECT_EQ(path, resources_ + "en.lproj\\LibraryLocalized.dll");

  MakeFile("Library.dll");
  const std::size_t length = resources_.size() + std::string("Library.dll").size();
  EXPECT_EQ(Find(module_, ResourceKind::Plain, false, &path, length + 1), kSuccess);
  EXPECT_EQ(Find(module_, ResourceKind::Plain, false, &path, length), kPathTooLong);
}

TEST(StripExtension, TakesOnlyWhatLooksLikeAnExtension) {
  EXPECT_EQ(StripExtension("C:\\a\\b.lmx"), "C:\\a\\b");
  EXPECT_EQ(StripExtension("C:\\a\\b.html"), "C:\\a\\b");
  EXPECT_EQ(StripExtension("C:\\a\\b.xhtml"), "C:\\a\\b.xhtml");
  EXPECT_EQ(StripExtension("C:\\a.b\\c"), "C:\\a.b\\c");
  EXPECT_EQ(StripExtension("b.xhtml"), "b");
  EXPECT_EQ(StripExtension("b"), "b");
}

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
  const std::filesystem::path any = program.parent_path() / "test_hosts/current/Lumetra.lms";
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
