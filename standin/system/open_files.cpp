/*
 * Keeps a table from small numbers to open streams, through which opening, lookup and closing all
 * go.
 */
#include "standin/system/open_files.h"

#include <map>

#include "os/files.h"
#include "standin/memory/objects.h"
#include "standin/system/disk.h"

namespace {

struct ClientFile {
  std::FILE* stream = nullptr;
};

std::map<i16, OwnedObject<ClientFile>> files;

}  // namespace

Status OpenClientFile(const std::filesystem::path& path, const char* mode, i16& fileRef) {
  OwnedObject<ClientFile> file(NewObject<ClientFile>());
  if (!file) return kOutOfMemory;
  file->stream = OpenStream(path, mode);
  if (!file->stream) return OpenFailure();
  // One above the highest reference in use: with 1 and 3 open the next is 4, and 2 stays unused.
  fileRef = files.empty() ? i16{1} : static_cast<i16>(files.rbegin()->first + 1);
  files[fileRef] = std::move(file);
  return kSuccess;
}

std::FILE* FindOpenFile(i16 fileRef) {
  const auto found = files.find(fileRef);
  return found == files.end() ? nullptr : found->second->stream;
}

Status CloseClientFile(i16 fileRef) {
  std::FILE* stream = FindOpenFile(fileRef);
  if (!stream) return kFileNotOpen;
  // Erasing frees the record but does not close the stream, so the pointer taken above still
  // serves fclose.
  files.erase(fileRef);
  return std::fclose(stream) == 0 ? kSuccess : WriteFailure();
}
