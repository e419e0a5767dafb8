#pragma once

#include <filesystem>

#include "host/files.h"
#include "standin/data/places.h"

// What a client's data reference names: a file, a handle, or memory at a pointer.
struct DataReference {
  FourCC type = 0;                  // 'alis', 'url ', 'hndl' or 'ptr '
  std::filesystem::path path = {};  // empty unless it is a file
  Handle handle = nullptr;          // 'hndl'
  std::span<const u8> memory = {};  // 'ptr '

  bool IsFile() const { return !path.empty(); }
};

// kNoHandler for a type or a URL that this host does not serve.
Status ReadDataReference(Handle dataRef, FourCC type, DataReference& reference);
// The reference as clients hold it; not for 'ptr '. The handle is null on an error.
Status NewReferenceHandle(const DataReference& reference, Handle& dataRef);

SharedPlace PlaceOf(const DataReference& reference, PlaceAccess access);

// A reference of the same type to a file that does not exist yet: beside the file that is named,
// or, for a handle, in the folder for temporary files.
DataReference TemporaryBeside(const DataReference& reference);

// kFileInUse for what a movie reads: whatever replaces or deletes storage for a client asks this.
Status CheckReplaceable(const DataReference& reference);
// Afterwards the file or handle exists and is empty.
Status CreateStorage(const DataReference& reference, const FileTypeInfo& type);
// A handle is emptied, since it stays the client's.
Status DeleteStorage(const DataReference& reference);
