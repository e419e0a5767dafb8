#include <algorithm>
#include <cstring>

#include "host/files.h"
#include "host/length_prefixed.h"
#include "os/files.h"
#include "standin/data/data_reference.h"
#include "standin/data/file_types.h"
#include "standin/routine_table.h"

// Aliases and other references to files, and the types of files.

namespace {

namespace fs = std::filesystem;

fs::path PathIn(const FileSpec* file) {
  return file ? PathOf({file->path, strnlen(file->path, sizeof file->path)}) : fs::path();
}

Status NewAlias(const fs::path& path, Handle* alias, FourCC* type = nullptr) {
  *alias = nullptr;
  if (path.empty()) return kBadParameter;
  if (const Status status = NewReferenceHandle({'alis', path}, *alias)) return status;
  if (type) *type = 'alis';
  return kSuccess;
}

Status ReadPath(Handle dataRef, FourCC type, fs::path& path) {
  DataReference reference;
  if (const Status status = ReadDataReference(dataRef, type, reference)) return status;
  path = reference.path;
  return reference.IsFile() ? kSuccess : kNoHandler;
}

fs::path FolderOf(const fs::path& file) {
  return file.has_parent_path() ? file.parent_path() : ".";
}

Status FindType(const FileSpec* file, FileTypeInfo*& type) {
  const fs::path path = PathIn(file);
  if (path.empty()) return kBadParameter;
  std::error_code error;
  if (!fs::is_directory(FolderOf(path), error)) return kFileNotFound;
  type = &TypeOfFile(path);
  return kSuccess;
}

Status Resolve(Handle alias, FileSpec* file) {
  fs::path path;
  if (const Status status = ReadPath(alias, 'alis', path)) return status;
  const std::string text = PathText(path);
  if (text.size() >= sizeof file->path) return kPathTooLong;
  *file = {};
  std::ranges::copy(text, file->path);
  return kSuccess;
}

Status CopyFileName(Handle dataRef, FourCC type, KWString* name) {
  *name = nullptr;
  fs::path path;
  if (const Status status = ReadPath(dataRef, type, path)) return status;
  const std::u16string text = path.filename().u16string();
  const std::vector<u16> units(text.begin(), text.end());
  *name = KWStringFromUnichars(nullptr, units.data(), static_cast<i32>(units.size()));
  return *name ? kSuccess : kOutOfMemory;
}

Status NewFolderAlias(Handle dataRef, FourCC type, u32, Handle* folder, FourCC* folderType) {
  *folder = nullptr;
  fs::path path;
  if (const Status status = ReadPath(dataRef, type, path)) return status;
  return NewAlias(FolderOf(path), folder, folderType);
}

Status NewAliasInFolder(Handle folderRef, FourCC folderType, KWString name, u32, Handle* dataRef,
                        FourCC* type) {
  *dataRef = nullptr;
  fs::path folder;
  if (const Status status = ReadPath(folderRef, folderType, folder)) return status;
  const i32 length = KWStringLength(name);
  if (length == 0) return kBadParameter;
  std::vector<u16> units(length);
  KWStringUnicharsOutValue(name, {0, length}, units.data());
  const fs::path file(std::u16string(units.begin(), units.end()));
  if (file != file.filename() || file == "..") return kBadParameter;  // it would leave the folder
  return NewAlias(folder / file, dataRef, type);
}

}  // namespace

void ServeAliases(RoutineTable& host) {
  host.Serve(HostAliasFromFileSpec, [](const FileSpec* file, Handle* alias, u32) {
    return NewAlias(PathIn(file), alias);
  });
  host.Serve(HostAliasFromSpec,
             [](const FileSpec* file, Handle* alias) { return NewAlias(PathIn(file), alias); });
  host.Serve(HostAliasResolve, Resolve);
  host.Serve(HostAliasGetInfo, [](Handle alias, i16 index, u8* name) -> Status {
    fs::path path;
    if (index != 0) return kBadParameter;
    if (const Status status = ReadPath(alias, 'alis', path)) return status;
    StoreText(PathText(path.filename()), {name, kTextFieldSize});
    return kSuccess;
  });

  host.Serve(HostFileGetTypeInfo, [](const FileSpec* file, FileTypeInfo* info) {
    FileTypeInfo* type;
    const Status status = FindType(file, type);
    if (status == kSuccess) *info = *type;
    return status;
  });
  host.Serve(HostFileSetTypeInfo, [](const FileSpec* file, const FileTypeInfo* info) {
    FileTypeInfo* type;
    const Status status = FindType(file, type);
    if (status == kSuccess) *type = *info;
    return status;
  });

  host.Serve(HostDataRefFromFileSpec, [](const FileSpec* file, u32, Handle* dataRef, FourCC* type) {
    return NewAlias(PathIn(file), dataRef, type);
  });
  host.Serve(HostDataRefGetFileName, CopyFileName);
  host.Serve(HostDataRefGetFolder, NewFolderAlias);
  host.Serve(HostDataRefInFolder, NewAliasInFolder);
}
