#include "runtime/resource_files.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "os/files.h"
#include "runtime/paths.h"
#include "support/temporary_folder.h"

namespace {

class ResourceFiles : public testing::Test {
 protected:
  void SetUp() override {
    std::string text = PathText(folder_.Path());
    std::replace(text.begin(), text.end(), '/', '\\');
    module_ = text + "\\Library.lmx";
    resources_ = text + "\\Library.Resources\\";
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

// Windows has one language for a whole process: ./test runs the test of languages once in each.
bool TryLanguage(const std::string& locale) {
#ifdef _WIN32
  const char* chosen = std::getenv("LC_ALL");
  return chosen && chosen == locale + ".UTF-8";
#else
  return setenv("LANG", (locale + ".UTF-8").c_str(), 1) == 0;
#endif
}

}  // namespace

TEST_F(ResourceFiles, LooksInTheFolderOfTheUsersLanguageThenInEnglish) {
  struct Case {
    const char *language, *folder;
  };
  const auto found = [&](bool english) {
    std::string path;
    EXPECT_EQ(Find(module_, ResourceKind::Localized, english, &path), kSuccess);
    return path;
  };
  const std::string inEnglish = resources_ + "en.lproj\\LibraryLocalized.dll";
  for (const Case& c :
       {Case{"de_DE", "de"}, Case{"zh_CN", "zh_CN"}, Case{"zh_SG", "zh_CN"}, Case{"zh_HK", "zh_TW"},
        Case{"zh_TW", "zh_TW"}, Case{"pt_PT", "pt_PT"}, Case{"pt_BR", "pt"}, Case{"nn_NO", "nb"},
        Case{"no_NO", "nb"}, Case{"C", "en"}}) {
    if (!TryLanguage(c.language)) continue;
    SCOPED_TRACE(c.language);
    remove_all(folder_ / "Library.Resources");
    MakeFile("en.lproj/LibraryLocalized.dll");
    EXPECT_EQ(found(false), inEnglish);

    MakeFile(std::string(c.folder) + ".lproj/LibraryLocalized.dll");
    EXPECT_EQ(found(false), resources_ + c.folder + ".lproj\\LibraryLocalized.dll");
    EXPECT_EQ(found(true), inEnglish) << "English is asked for";
  }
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
