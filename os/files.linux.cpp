#include "os/files.h"

#include <unistd.h>

std::filesystem::path PathOf(std::string_view text) { return text; }
std::string PathText(const std::filesystem::path& path) { return path; }

std::FILE* OpenStream(const std::filesystem::path& path, const char* mode) {
  return std::fopen(path.c_str(), mode);
}

bool CanWriteInto(const std::filesystem::path& folder) {
  std::error_code error;
  return is_directory(folder, error) && access(folder.c_str(), W_OK | X_OK) == 0;
}
