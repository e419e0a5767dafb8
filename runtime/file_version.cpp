#include "runtime/file_version.h"

#include <vector>

#include "runtime/system.h"

FileVersion ReadFileVersion(const char* path) {
  DWORD ignored = 0;
  const DWORD size = GetFileVersionInfoSizeA(path, &ignored);
  std::vector<u8> information(size);
  void* found = nullptr;
  UINT foundSize = 0;
  if (size == 0 || !GetFileVersionInfoA(path, 0, size, information.data()) ||
      !VerQueryValueA(information.data(), "\\", &found, &foundSize) ||
      foundSize < sizeof(VS_FIXEDFILEINFO))
    return {};
  const auto* fixed = static_cast<const VS_FIXEDFILEINFO*>(found);
  return {fixed->dwFileVersionMS, fixed->dwFileVersionLS};
}
