#include "runtime/paths.h"

std::string ModulePath(HMODULE module) {
  char path[MAX_PATH + 1] = {};
  const DWORD length = GetModuleFileNameA(module, path, MAX_PATH);
  return length > 0 && length < MAX_PATH ? path : std::string();
}

std::string BaseFileName(const std::string& path) {
  const std::size_t separator = path.rfind('\\');
  return separator == std::string::npos ? path : path.substr(separator + 1);
}

std::string StripExtension(const std::string& path) {
  const std::size_t dot = path.rfind('.'), separator = path.rfind('\\');
  if (dot == std::string::npos) return path;
  if (separator != std::string::npos && (separator > dot || path.size() - dot > 5)) return path;
  return path.substr(0, dot);
}

bool FileExists(const std::string& path) {
  const DWORD attributes = GetFileAttributesA(path.c_str());
  return attributes != INVALID_FILE_ATTRIBUTES && !(attributes & FILE_ATTRIBUTE_DIRECTORY);
}
