/*
 * Extends the process's PATH so that Windows can find two libraries when they are loaded later.
 * For each one that is not loaded yet, a folder is looked up in the environment or registry and
 * put in front of PATH, unless it is listed already. Nothing is reported: where no folder is
 * found, PATH stays as it was.
 */
#include "runtime/base_libraries.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <string_view>

#include "runtime/host_location.h"

namespace {

constexpr std::size_t kLongestEnvironmentText = 32767;

std::string EnvironmentText(const char* name) {
  // Asked with no room, Windows returns the size with the closing zero; the second call returns
  // the length without it. An unset variable gives 0 and so an empty text.
  std::string text(GetEnvironmentVariableA(name, nullptr, 0), '\0');
  text.resize(GetEnvironmentVariableA(name, text.data(), static_cast<DWORD>(text.size())));
  return text;
}

void PrependToPath(const std::string& folder) {
  const std::string path = EnvironmentText("PATH");
  // Leaves PATH alone when the longer text would not fit.
  if (!path.empty() && folder.size() + path.size() + 7 > kLongestEnvironmentText) return;
  SetEnvironmentVariableA("PATH", (path.empty() ? folder : folder + ";" + path).c_str());
}

bool IsInPath(std::string_view folder) {
  const auto bare = [](std::string_view name) {
    return name.ends_with('\\') ? name.substr(0, name.size() - 1) : name;
  };
  const std::string path = EnvironmentText("PATH");
  return std::ranges::any_of(std::views::split(path, ';'), [&](auto entry) {
    return bare({entry.begin(), entry.end()}) == bare(folder);
  });
}

// A binding that fails is tried again at every host call, so a folder is put in front once only.
void EnsureInPath(const std::string& folder) {
  if (!IsInPath(folder)) PrependToPath(folder);
}

void EnsureHostBaseLoaded() {
  if (GetModuleHandleA("LMKW.dll")) return;
  HKEY key;
  if (OpenRegistryKey(HKEY_LOCAL_MACHINE, kHostKey, KEY_READ, &key) != ERROR_SUCCESS) return;
  const std::string folder = ReadRegistryText(key, "LMSysDir");
  RegCloseKey(key);
  if (!folder.empty()) EnsureInPath(folder);
}

// The SDK's variable goes before the registry; if it is unset or too long, the registry decides.
// An empty result means that no folder is known.
std::string FindBaseLibraryFolder() {
  const std::string sdk = EnvironmentText("FrostmoorSDKDir");
  if (!sdk.empty() && sdk.size() < MAX_PATH - 4) return sdk + "\\bin";

  HKEY key;
  for (const char* subKey : {"Software\\Brindle Inc.\\Brindle Application Support",
                             "Software\\Brindle Inc.\\Brindle Software Support"}) {
    if (OpenRegistryKey(HKEY_LOCAL_MACHINE, subKey, KEY_READ, &key) != ERROR_SUCCESS) continue;
    const std::string folder = ReadRegistryText(key, "InstallDir");
    RegCloseKey(key);
    return folder;  // the second key only counts where the first does not exist
  }
  return {};
}

void EnsureKeelworkLoaded() {
  if (GetModuleHandleA("Keelwork.dll")) return;
  const std::string folder = FindBaseLibraryFolder();
  if (!folder.empty()) EnsureInPath(folder);
}

}  // namespace

void PrepareBaseLibraries() {
  EnsureHostBaseLoaded();
  EnsureKeelworkLoaded();
}
