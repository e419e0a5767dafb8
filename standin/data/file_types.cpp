/*
 * Keeps one FileTypeInfo per file, under its absolute and normalized path, so that "a/../b" and
 * "b" share an entry.
 */
#include "standin/data/file_types.h"

#include <map>

namespace {

std::map<std::filesystem::path, FileTypeInfo> types;

std::filesystem::path KeyOf(const std::filesystem::path& path) {
  std::error_code error;
  return std::filesystem::absolute(path, error).lexically_normal();
}

}  // namespace

FileTypeInfo& TypeOfFile(const std::filesystem::path& path) { return types[KeyOf(path)]; }

void ForgetTypeOfFile(const std::filesystem::path& path) { types.erase(KeyOf(path)); }
