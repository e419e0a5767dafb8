/*
 * Paths are plain bytes on Linux, so texts pass through unchanged and the rest are direct system
 * calls.
 */
#include "os/files.h"

#include <sys/stat.h>
#include <unistd.h>

std::filesystem::path PathOf(std::string_view text) { return text; }
std::string PathText(const std::filesystem::path& path) { return path; }

std::FILE* OpenStream(const std::filesystem::path& path, const char* mode) {
  return std::fopen(path.c_str(), mode);
}

bool IsStandardOutput(const std::filesystem::path& path) {
  struct stat named, output;
  // Device and inode together identify a file; stat follows links, so /dev/stdout leads to the
  // real target.
  return stat(path.c_str(), &named) == 0 && fstat(STDOUT_FILENO, &output) == 0 &&
         named.st_dev == output.st_dev && named.st_ino == output.st_ino;
}

bool CanWriteInto(const std::filesystem::path& folder) {
  std::error_code error;
  // Making a file takes the right to search the folder as well as to write.
  return is_directory(folder, error) && access(folder.c_str(), W_OK | X_OK) == 0;
}
