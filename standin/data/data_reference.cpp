/*
 * Client handles are turned into DataReferences and back here, and the storage they name is
 * created, emptied or deleted. ReadDataReference and ContentsOf mirror each other for 'alis', 'url
 * ' and 'hndl', so a change to one layout needs both. CreateStorage and DeleteStorage ask
 * CheckReplaceable before they touch anything.
 */
#include "standin/data/data_reference.h"

#include <algorithm>
#include <cstring>
#include <random>

#include "host/tracks.h"
#include "os/files.h"
#include "standin/data/file_place.h"
#include "standin/data/file_types.h"
#include "standin/data/file_urls.h"
#include "standin/data/handle_place.h"
#include "standin/memory/heap.h"

// The temporary file of a handle is named by a HandleDataRef without a handle, followed by a path.

namespace {

std::string TextIn(std::span<const u8> bytes) {
  // Stops at the first zero or, without one, at the end of the handle, so a missing terminator is
  // no error.
  return {bytes.begin(), std::ranges::find(bytes, 0)};
}

Status ReadPointer(Handle dataRef, DataReference& reference) {
  // The size comes first, since a shorter handle does not hold the whole record that is read next.
  if (heap.HandleSize(dataRef) < sizeof(PointerDataRef)) return kBadParameter;
  const auto [data, size] = RecordIn<PointerDataRef>(dataRef);
  if (!data && size != 0) return kBadParameter;
  reference.memory = {static_cast<const u8*>(data), size};
  return kSuccess;
}

Status ReadHandle(Handle dataRef, DataReference& reference) {
  if (heap.HandleSize(dataRef) < sizeof(HandleDataRef)) return kBadParameter;
  reference.handle = RecordIn<HandleDataRef>(dataRef).data;
  // A null handle means that a path follows the record directly. The check below then accepts the
  // file without asking the heap about that null.
  if (!reference.handle)
    reference.path = PathOf(TextIn(heap.Contents(dataRef).subspan(sizeof(HandleDataRef))));
  return reference.IsFile() || heap.IsHandle(reference.handle) ? kSuccess : kBadParameter;
}

std::string ContentsOf(const DataReference& reference) {
  if (reference.type == 'url ') return UrlOfPath(reference.path);
  if (reference.type == 'alis') return PathText(reference.path) + '\0';
  std::string record(sizeof(HandleDataRef), '\0');
  std::memcpy(record.data(), &reference.handle, sizeof reference.handle);
  return record + PathText(reference.path);
}

Status EmptyHandle(Handle handle) {
  // Resizing to zero keeps the client's handle valid. One that is no longer a handle counts as a
  // missing file.
  return heap.IsHandle(handle) && heap.ResizeHandle(handle, 0) ? kSuccess : kFileNotFound;
}

}  // namespace

Status ReadDataReference(Handle dataRef, FourCC type, DataReference& reference) {
  if (!dataRef) return kBadParameter;
  // Clears every other field, since a path left from earlier use would make IsFile true for a
  // handle.
  reference = {type};
  switch (type) {
    case 'ptr ':
      return ReadPointer(dataRef, reference);
    case 'hndl':
      return ReadHandle(dataRef, reference);
    case 'alis':
      reference.path = PathOf(TextIn(heap.Contents(dataRef)));
      return reference.IsFile() ? kSuccess : kBadParameter;
    case 'url ':
      // A URL that yields no path ends as kNoHandler, where a bad alias is kBadParameter.
      reference.path = PathOfUrl(TextIn(heap.Contents(dataRef))).value_or("");
      return reference.IsFile() ? kSuccess : kNoHandler;
    default:
      return kNoHandler;
  }
}

Status NewReferenceHandle(const DataReference& reference, Handle& dataRef) {
  dataRef = nullptr;
  const std::string contents = ContentsOf(reference);
  dataRef = heap.NewHandle(contents.size(), false);
  if (!dataRef) return kOutOfMemory;
  std::ranges::copy(contents, heap.Contents(dataRef).begin());
  return kSuccess;
}

SharedPlace PlaceOf(const DataReference& reference, PlaceAccess access) {
  // The path is asked first because a 'hndl' reference may name a temporary file and then has no
  // handle. What has neither is treated as memory.
  if (reference.IsFile()) return NewFilePlace(reference.path, access);
  if (reference.handle) return NewHandlePlace(reference.handle, access);
  return std::make_shared<PointerPlace>(reference.memory);
}

DataReference TemporaryBeside(const DataReference& reference) {
  std::error_code error;
  const std::filesystem::path folder = reference.IsFile()
                                           ? reference.path.parent_path()
                                           : std::filesystem::temp_directory_path(error);
  // Others may write to that folder too, so the name must not be one that they can guess.
  std::random_device random;
  // Two 32-bit draws make one 64-bit number: 2 and 5 would give 2 * 4294967296 + 5 = 8589934597.
  const std::string name = "lumetra-" + std::to_string(u64{random()} << 32 | random()) + ".part";
  // The handle stays null, which is how ContentsOf and ReadHandle recognise the temporary file of
  // a 'hndl' reference.
  return {reference.type, folder / name};
}

Status CheckReplaceable(const DataReference& reference) {
  return HoldsSamples(*PlaceOf(reference, PlaceAccess::kRead)) ? kFileInUse : kSuccess;
}

Status CreateStorage(const DataReference& reference, const FileTypeInfo& type) {
  if (const Status status = CheckReplaceable(reference)) return status;
  if (!reference.IsFile()) return EmptyHandle(reference.handle);
  if (const Status status = MakeEmptyFile(reference.path)) return status;
  // Recorded only once the file exists; it replaces both type and creator of an earlier file
  // there.
  TypeOfFile(reference.path) = type;
  return kSuccess;
}

Status DeleteStorage(const DataReference& reference) {
  if (const Status status = CheckReplaceable(reference)) return status;
  if (!reference.IsFile()) return EmptyHandle(reference.handle);
  std::error_code error;
  // Folders and devices are not a client's to delete.
  if (!std::filesystem::is_regular_file(reference.path, error)) return kFileNotFound;
  if (!std::filesystem::remove(reference.path, error)) return kCannotOpenFile;
  // Otherwise a file made later at this path would inherit the old type.
  ForgetTypeOfFile(reference.path);
  return kSuccess;
}
