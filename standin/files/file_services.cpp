#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>

#include "host/files.h"
#include "standin/areas.h"
#include "standin/files/open_files.h"

namespace {

constexpr Status kDiskFull = -34;

std::map<i16, std::FILE*> openFiles;

std::FILE* Find(i16 reference) {
  const auto found = openFiles.find(reference);
  return found == openFiles.end() ? nullptr : found->second;
}

Status Open(const FileSpec* file, i8 access, i16* reference) {
  constexpr i8 readOnly = 1;
  *reference = 0;
  std::FILE* opened = std::fopen(file->path, access == readOnly ? "rb" : "w+b");
  if (!opened) return kFileNotFound;
  *reference = static_cast<i16>(openFiles.empty() ? 1 : openFiles.rbegin()->first + 1);
  openFiles[*reference] = opened;
  return kSuccess;
}

Status Read(i16 reference, u32* count, void* buffer) {
  std::FILE* file = Find(reference);
  if (!file) return kBadParameter;
  const u32 wanted = *count;
  *count = static_cast<u32>(std::fread(buffer, 1, wanted, file));
  return *count == wanted ? kSuccess : kEndOfData;
}

Status Write(i16 reference, u32* count, const void* buffer) {
  std::FILE* file = Find(reference);
  if (!file) return kBadParameter;
  const u32 wanted = *count;
  *count = static_cast<u32>(std::fwrite(buffer, 1, wanted, file));
  return *count == wanted ? kSuccess : kDiskFull;
}

Status Close(i16 reference) {
  std::FILE* file = Find(reference);
  if (!file) return kBadParameter;
  openFiles.erase(reference);
  return std::fclose(file) == 0 ? kSuccess : kDiskFull;
}

template <std::size_t N>
Status StorePath(const char* path, char (&field)[N]) {
  if (std::strlen(path) >= N) return kPathTooLong;
  std::strcpy(field, path);
  return kSuccess;
}

}  // namespace

std::optional<std::vector<u8>> ReadOpenFile(i16 reference) {
  std::FILE* file = Find(reference);
  if (!file) return std::nullopt;
  const long position = std::ftell(file);
  std::fseek(file, 0, SEEK_END);
  std::vector<u8> bytes(std::ftell(file));
  std::rewind(file);
  bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
  std::fseek(file, position, SEEK_SET);
  return bytes;
}

Status WriteOpenFile(i16 reference, std::span<const u8> bytes) {
  std::FILE* file = Find(reference);
  if (!file) return kBadParameter;
  std::rewind(file);
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() &&
                       std::fflush(file) == 0 && ftruncate(fileno(file), bytes.size()) == 0;
  return written ? kSuccess : kDiskFull;
}

void ServeFiles(RoutineTable& host) {
  host.Serve(HostFileOpen, Open);
  host.Serve(HostFileRead, Read);
  host.Serve(HostFileWrite, Write);
  host.Serve(HostFileClose, Close);

  host.Serve(HostFileValidatePath, [](CString path, u32) -> Status {
    return access(path, W_OK | X_OK) == 0 ? kSuccess : kFileNotFound;
  });
  host.Serve(HostRuntimeFindFolder,
             [](i16, FourCC kind, Bool8, i32* volume, u32* directory, FolderRef* folder) -> Status {
               if (kind != 'temp') return kFileNotFound;
               *volume = 0;
               *directory = 0;
               return StorePath(std::filesystem::temp_directory_path().c_str(), folder->path);
             });
  host.Serve(HostRuntimeFolderPath, [](const FolderRef* folder, char* path, u32) -> Status {
    return StorePath(folder->path, *reinterpret_cast<char(*)[sizeof TmpdRecord::path]>(path));
  });
}
