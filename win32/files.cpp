/*
 * Translates paths between their Windows and native forms and answers two file queries with the
 * result.
 */
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "win32/paths.h"
#include "win32/windows.h"

std::string ToNativePath(const std::string& windowsPath) {
  // Any drive letter is dropped, not only Z: "C:\a\b" and "Z:\a\b" both give "/a/b".
  std::string path =
      windowsPath.size() > 1 && windowsPath[1] == ':' ? windowsPath.substr(2) : windowsPath;
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

std::string ToWindowsPath(const std::string& nativePath) {
  std::string path = nativePath;
  std::replace(path.begin(), path.end(), '/', '\\');
  // A relative path gets no drive: "a/b" gives "a\b".
  return path.starts_with('\\') ? "Z:" + path : path;
}

DWORD GetFileAttributesA(const char* path) {
  struct stat status;
  if (stat(ToNativePath(path).c_str(), &status) != 0) return INVALID_FILE_ATTRIBUTES;
  // Anything but a folder is 0, so existence is tested against INVALID_FILE_ATTRIBUTES.
  return S_ISDIR(status.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : 0;
}

// The host of a machine without Windows lies beside the program that uses it.
UINT GetSystemDirectoryA(char* path, UINT size) {
  std::error_code error;
  const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
  const std::string folder = ToWindowsPath(program.parent_path().string());
  // Equal sizes fail too, since the terminator needs a byte.
  if (error || folder.size() >= size) return 0;
  std::memcpy(path, folder.c_str(), folder.size() + 1);
  return static_cast<UINT>(folder.size());
}
