#include <cstdlib>
#include <cstring>
#include <string>

#include "win32/windows.h"

// The user's language and country come from LANG, as in "pt_BR.UTF-8"; without one it is English.

namespace {
std::string UserLocale() {
  const char* lang = std::getenv("LANG");
  const std::string name = lang ? lang : "";
  return name.size() >= 2 && name != "POSIX" && name[1] != '.' ? name.substr(0, name.find('.'))
                                                               : "en_US";
}
}  // namespace

int GetLocaleInfoA(LCID, LCTYPE type, char* value, int size) {
  const std::string locale = UserLocale(), language = locale.substr(0, locale.find('_'));
  if (type != LOCALE_SISO639LANGNAME || static_cast<int>(language.size()) >= size) return 0;
  std::memcpy(value, language.c_str(), language.size() + 1);
  return static_cast<int>(language.size() + 1);
}

// Only the locales that change what the library does have their own number.
LCID GetUserDefaultLCID() {
  const std::string locale = UserLocale();
  if (locale == "zh_CN") return 2052;
  if (locale == "zh_SG") return 4100;
  if (locale == "zh_HK") return 3076;
  if (locale == "pt_PT") return 2070;
  return 1033;
}
