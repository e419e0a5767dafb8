#include "runtime/resource_files.h"

#include "runtime/paths.h"

namespace {

// The folder for the user's language. Chinese and Portuguese are told apart by country, and the two
// written forms of Norwegian share one folder.
std::string UserLanguage() {
  char name[16] = {};
  GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_SISO639LANGNAME, name, sizeof name);
  const std::string language = name;
  const LCID locale = GetUserDefaultLCID();
  if (language == "zh") return language + (locale == 2052 || locale == 4100 ? "_CN" : "_TW");
  if (language == "pt") return language + (locale == 2070 ? "_PT" : "");
  if (language == "nn" || language == "no") return "nb";
  return language;
}

}  // namespace

Status FindResourceFile(const std::string& modulePath, std::size_t size,
                        ResourceExtension extension, ResourceKind kind, bool forceEnglish,
                        std::string* path) {
  const bool localized = kind == ResourceKind::Localized;
  const std::string stem = StripExtension(modulePath), name = BaseFileName(stem);
  std::string language = !localized ? "" : forceEnglish ? "en" : UserLanguage();
  for (;;) {
    std::string built = stem + ".Resources\\";
    if (localized) built += language + ".lproj\\";
    built += name;
    if (localized) built += "Localized";
    built += extension == ResourceExtension::Library ? ".dll" : ".lmr";
    if (built.size() + 1 > size) return kPathTooLong;

    *path = built;
    if (FileExists(built)) return kSuccess;
    if (!localized || language == "en") return kFileNotFound;
    language = "en";
  }
}
