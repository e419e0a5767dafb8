/*
 * Converts between UTF-8 and the UTF-16 of Windows paths, and uses the wide system calls so that
 * names keep their letters.
 */
#include "os/files.h"

#include <windows.h>

std::filesystem::path PathOf(std::string_view text) {
  const int size = static_cast<int>(text.size());
  // UTF-16 never needs more units than UTF-8 has bytes: 2 bytes of "ü" become one unit, 4 bytes of
  // an emoji two. The result is then cut to the length written.
  std::wstring wide(text.size(), 0);
  wide.resize(MultiByteToWideChar(CP_UTF8, 0, text.data(), size, wide.data(), size));
  return wide;
}

std::string PathText(const std::filesystem::path& path) {
  // One unit gives at most 3 bytes; a surrogate pair gives 4 for its two units.
  constexpr int kMostBytesPerUnit = 3;
  const int size = static_cast<int>(path.native().size());
  std::string text(kMostBytesPerUnit * size, 0);
  text.resize(WideCharToMultiByte(CP_UTF8, 0, path.c_str(), size, text.data(),
                                  kMostBytesPerUnit * size, nullptr, nullptr));
  return text;
}

std::FILE* OpenStream(const std::filesystem::path& path, const char* mode) {
  return _wfopen(path.c_str(), PathOf(mode).c_str());
}

bool IsStandardOutput(const std::filesystem::path&) { return false; }  // it has no path

// A folder's attributes say nothing about rights; opening it for the purpose does.
bool CanWriteInto(const std::filesystem::path& folder) {
  std::error_code error;
  if (!is_directory(folder, error)) return false;
  // FILE_ADD_FILE asks for the right to make files without making one. Without
  // FILE_FLAG_BACKUP_SEMANTICS a folder cannot be opened at all.
  const HANDLE opened = CreateFileW(folder.c_str(), FILE_ADD_FILE,
                                    FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS, nullptr);
  return opened != INVALID_HANDLE_VALUE && CloseHandle(opened);
}
