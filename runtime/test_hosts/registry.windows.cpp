#include "runtime/test_hosts/registry.h"

#include <windows.h>

#include <fstream>
#include <random>
#include <string>

// The values go into the real registry, below a key of this process that is then made to stand for
// the roots: tests that run side by side do not see them.

namespace {

// Such keys last until Windows ends.
HKEY NewKey(HKEY parent, const std::string& name) {
  HKEY key = nullptr;
  RegCreateKeyExA(parent, name.c_str(), 0, nullptr, REG_OPTION_VOLATILE, KEY_ALL_ACCESS, nullptr,
                  &key, nullptr);
  return key;
}

std::string TakePart(std::string& line) {
  const std::size_t end = line.find(" | ");
  const std::string part = line.substr(0, end);
  line.erase(0, end + 3);
  return part;
}

}  // namespace

void UseRegistry(const char* file) {
  static const HKEY all = NewKey(HKEY_CURRENT_USER, "Software\\Lumetra tests");
  const HKEY own = NewKey(all, std::to_string(std::random_device()()));

  std::ifstream lines(file);
  for (std::string data; std::getline(lines, data);) {
    const std::string root = TakePart(data), key = TakePart(data), name = TakePart(data);
    RegSetValueExA(NewKey(NewKey(own, root), key), name.c_str(), 0, REG_SZ,
                   reinterpret_cast<const BYTE*>(data.c_str()), data.size() + 1);
  }
  RegOverridePredefKey(HKEY_LOCAL_MACHINE, NewKey(own, "HKEY_LOCAL_MACHINE"));
  RegOverridePredefKey(HKEY_CURRENT_USER, NewKey(own, "HKEY_CURRENT_USER"));
}
