/*
 * Opens a file as a set of resources. Its size and signature are checked before the whole is read
 * and parsed. For writing, the resource file also gets Store as a callback, which writes the
 * complete set back to the same path.
 */
#include "standin/data/resource_storage.h"

#include <array>

#include "standin/data/file_place.h"
#include "standin/resources/resource_bytes.h"
#include "standin/resources/resource_files.h"

namespace {

// Files of other kinds may be very large, and are not read beyond their beginning.
Status ReadAll(DataPlace& place, std::vector<u8>& bytes) {
  u64 size = 0;
  // An empty file succeeds with no bytes, so that one just made by opening it for writing counts
  // as having no resources.
  if (const Status status = place.Size(size); status || size == 0) return status;
  std::array<u8, kResourceSignatureSize> beginning;
  if (size > INT32_MAX || place.Read(0, beginning) || !HasResourceSignature(beginning))
    return kResourceFileMissing;
  bytes.resize(static_cast<std::size_t>(size));
  return place.Read(0, bytes);
}

// The file is cut last, so that a write that is refused leaves it as it was.
Status Store(const std::filesystem::path& path, const ResourceSet& resources) {
  const std::vector<u8> bytes = ResourceBytes(resources);
  if (const Status status = NewFilePlace(path, PlaceAccess::kWrite)->WriteWhole(bytes))
    return status;
  std::error_code error;
  // Writing does not shorten the file: when 60 bytes replace 100, the last 40 old ones would still
  // follow.
  std::filesystem::resize_file(path, bytes.size(), error);
  return error ? kWriteFailed : kSuccess;
}

}  // namespace

Status OpenStoredResources(const std::filesystem::path& path, PlaceAccess access, ResFile& file) {
  const SharedPlace place = NewFilePlace(path, access);
  // Asked before Open, so that a file with samples in use is not touched.
  if (access == PlaceAccess::kWrite && HoldsSamples(*place)) return kFileInUse;
  std::vector<u8> bytes;
  if (const Status status = place->Open(access)) return status;
  if (const Status status = ReadAll(*place, bytes)) return status;
  std::optional<ResourceSet> resources = ReadResourceBytes(bytes);
  if (!resources) return kResourceFileMissing;
  // The callback holds its own copy of the path, since it runs after this call has returned.
  file = access == PlaceAccess::kWrite
             ? OpenWritableResourceFile(std::move(*resources), std::bind_front(Store, path))
             : OpenResourceFile(std::make_shared<const ResourceSet>(std::move(*resources)));
  return kSuccess;
}
