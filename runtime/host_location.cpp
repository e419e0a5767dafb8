#include "runtime/host_location.h"

#include "runtime/paths.h"

namespace {

constexpr char kHostFileName[] = "Lumetra.lms";

std::string WithSeparator(std::string folder) {
  if (!folder.empty() && folder.back() != '\\' && folder.back() != '/') folder += '\\';
  return folder;
}

std::string ReadRegistryPath(const char* subKey, const char* name) {
  HKEY key;
  if (RegOpenKeyExA(HKEY_LOCAL_MACHINE, subKey, 0, KEY_QUERY_VALUE, &key) != ERROR_SUCCESS)
    return {};
  const std::string path = ReadRegistryText(key, name);
  RegCloseKey(key);
  return WithSeparator(path);
}

bool FolderExists(const std::string& folder) {
  const DWORD attributes = GetFileAttributesA(folder.c_str());
  return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

std::string SystemFolder() {
  char folder[MAX_PATH] = {};
  const UINT length = GetSystemDirectoryA(folder, sizeof folder);
  return length > 0 && length < sizeof folder ? WithSeparator(folder) : std::string();
}

HMODULE LoadFrom(const std::string& folder, const std::string& fileName) {
  if (folder.empty() || folder.size() + fileName.size() >= MAX_PATH) return nullptr;
  return LoadLibraryExA((folder + fileName).c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH);
}

}  // namespace

LONG OpenRegistryKey(HKEY root, const char* subKey, REGSAM access, HKEY* key) {
  const LONG result = RegOpenKeyExA(root, subKey, 0, access, key);
  if (result == ERROR_SUCCESS || root != HKEY_LOCAL_MACHINE) return result;
  return RegOpenKeyExA(HKEY_CURRENT_USER, subKey, 0, access, key);
}

std::string ReadRegistryText(HKEY key, const char* name) {
  char text[MAX_PATH] = {};
  DWORD size = sizeof text - 1;  // a stored text need not end in a zero
  const LONG result =
      RegQueryValueExA(key, name, nullptr, nullptr, reinterpret_cast<BYTE*>(text), &size);
  return result == ERROR_SUCCESS ? text : std::string();
}

std::string GetHostFolder() {
  if (const HMODULE loaded = GetModuleHandleA(kHostFileName)) {
    const std::string path = ModulePath(loaded);
    const std::string folder = path.substr(0, path.size() - BaseFileName(path).size());
    if (!folder.empty()) return folder;
  }
  for (const char* value : {"LMSysDir", "Lumetra.lms folder"}) {
    const std::string folder = ReadRegistryPath(kHostKey, value);
    if (!folder.empty() && FolderExists(folder)) return folder;
  }
  const std::string system = SystemFolder();
  return FolderExists(system) ? system : std::string();
}

std::string GetHostExtensionsFolder() {
  const std::string configured = ReadRegistryPath(kHostKey, "LMExtDir");
  if (!configured.empty()) return configured;
  const std::string folder = GetHostFolder();
  // A host that lives in the system folder keeps its extensions in a folder of their own there.
  return !folder.empty() && folder == SystemFolder() ? folder + "Lumetra\\" : folder;
}

HMODULE LoadHostLibrary(const std::string& fileName) {
  const HMODULE library = LoadFrom(GetHostFolder(), fileName);
  return library ? library : LoadFrom(GetHostExtensionsFolder(), fileName);
}
