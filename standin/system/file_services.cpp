#include <cstdio>
#include <cstring>
#include <filesystem>
#include <string>
#include <utility>

#include "host/files.h"
#include "os/files.h"
#include "standin/data/data_reference.h"
#include "standin/routine_table.h"
#include "standin/system/disk.h"
#include "standin/system/open_files.h"
#include "standin/test_orders.h"

namespace {

Status Open(const FileSpec* spec, i8 access, i16* fileRef) {
  constexpr i8 read = 1, write = 3;
  if (access != read && access != write) return kBadParameter;  // "wb" would empty the file
  const std::filesystem::path path = PathOf(spec->path);
  if (access == write)
    if (const Status status = CheckReplaceable({'alis', path})) return status;
  return OpenClientFile(path, access == read ? "rb" : "wb", *fileRef);
}

}  // namespace

void ServeFiles(RoutineTable& host) {
  host.Serve(HostFileOpen, Open);
  host.Serve(HostFileRead, [](i16 fileRef, u32* count, void* buffer) -> Status {
    std::FILE* file = FindOpenFile(fileRef);
    if (!file) return kFileNotOpen;
    const u32 wanted = *count;
    *count = static_cast<u32>(std::fread(buffer, 1, wanted, file));
    return *count == wanted ? kSuccess : kEndOfData;
  });
  host.Serve(HostFileWrite, [](i16 fileRef, u32* count, const void* buffer) -> Status {
    std::FILE* file = FindOpenFile(fileRef);
    if (!file) return kFileNotOpen;
    const u32 wanted = std::exchange(*count, 0);
    if (const Status status = disk.AdmitWrite()) return status;
    *count = static_cast<u32>(std::fwrite(buffer, 1, wanted, file));
    return *count == wanted ? kSuccess : WriteFailure();
  });
  host.Serve(HostFileClose, CloseClientFile);
  host.Serve(StandInFailWrite, [](i32 count) -> Bool8 { return disk.FillAfter(count); });

  host.Serve(HostFileValidatePath, [](CString path, u32) -> Status {
    return CanWriteInto(PathOf(path)) ? kSuccess : kFileNotFound;
  });
  host.Serve(
      HostRuntimeFindFolder,
      [](i16, FourCC kind, Bool8, i32* foundVolume, u32* directory, FolderRef* folder) -> Status {
        std::error_code error;
        const std::filesystem::path found = std::filesystem::temp_directory_path(error);
        const std::string path = PathText(found.has_filename() ? found : found.parent_path());
        if (kind != 'temp' || error || path.size() >= sizeof folder->path) return kFileNotFound;
        if (foundVolume) *foundVolume = 0;
        if (directory) *directory = 0;
        if (folder) {
          std::memset(folder, 0, sizeof *folder);
          std::memcpy(folder->path, path.data(), path.size());
        }
        return kSuccess;
      });
  host.Serve(HostRuntimeFolderPath, [](const FolderRef* folder, char* path, u32) -> Status {
    constexpr std::size_t room = sizeof TmpdRecord::path;
    const std::size_t length = strnlen(folder->path, sizeof folder->path);
    if (length >= room) return kPathTooLong;
    std::memcpy(path, folder->path, length);
    path[length] = 0;
    return kSuccess;
  });
}
