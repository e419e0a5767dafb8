#include "standin/resources/resource_files.h"

#include <algorithm>
#include <map>

#include "standin/memory/heap.h"

namespace {

struct OpenFile {
  ResFile number;
  std::shared_ptr<const ResourceSet> resources;
  std::map<const Resource*, Handle> loaded;  // handles that still belong to the file
};

std::vector<OpenFile> files;  // in the order in which they were opened
ResFile current = 0, lastNumber = 0;
Status lastError = kSuccess;
bool loadContents = true;

OpenFile* FindFile(ResFile number) {
  const auto found = std::ranges::find(files, number, &OpenFile::number);
  return found == files.end() ? nullptr : &*found;
}

void LoadContents(const Resource& resource, Handle handle) {
  if (*handle) return;
  if (heap.ResizeHandle(handle, static_cast<u32>(resource.bytes.size())))
    std::ranges::copy(resource.bytes, heap.Contents(handle).begin());
  lastError = heap.LastError();
}

Handle GetFrom(OpenFile& file, const Resource* resource) {
  if (!resource) return nullptr;
  Handle& handle = file.loaded[resource];
  if (!handle) {
    handle = heap.NewHandle(0, false);
    if (!handle) {
      file.loaded.erase(resource);
      lastError = kOutOfMemory;
      return nullptr;
    }
    heap.DropContents(handle);
  }
  lastError = kSuccess;
  if (loadContents) LoadContents(*resource, handle);
  return lastError == kSuccess ? handle : nullptr;  // still attached: a later get loads it
}

struct Place {
  OpenFile* file;
  const Resource* resource;
};

// Looks in the current file, then in those opened before it.
Place Search(FourCC type, i16 id) {
  const auto from = std::ranges::find(files, current, &OpenFile::number);
  if (from == files.end()) return {};
  for (auto file = from;; --file) {
    if (const Resource* resource = file->resources->Find(type, id)) return {&*file, resource};
    if (file == files.begin()) return {};
  }
}

// Runs the action on a handle's resource and tells whether it belongs to a file.
template <class Action>
bool WithAttached(Handle handle, Action action) {
  for (OpenFile& file : files)
    for (auto entry = file.loaded.begin(); entry != file.loaded.end(); ++entry)
      if (entry->second == handle) {
        action(file, entry);
        return true;
      }
  return false;
}

}  // namespace

ResFile OpenResourceFile(std::shared_ptr<const ResourceSet> resources) {
  do lastNumber = lastNumber == INT16_MAX ? 1 : lastNumber + 1;
  while (FindFile(lastNumber));
  files.push_back({lastNumber, std::move(resources), {}});
  return current = lastNumber;
}

void CloseResourceFile(ResFile number) {
  const auto file = std::ranges::find(files, number, &OpenFile::number);
  if (file == files.end()) return;
  for (const auto& [resource, handle] : file->loaded) heap.ReleaseHandle(handle);
  if (current == number) current = file == files.begin() ? ResFile{0} : std::prev(file)->number;
  files.erase(file);
}

std::shared_ptr<const ResourceSet> ResourcesOf(ResFile number) {
  const OpenFile* file = FindFile(number);
  return file ? file->resources : nullptr;
}

ResFile CurrentResourceFile() { return current; }

void UseResourceFile(ResFile file) {
  lastError = file == 0 || FindFile(file) ? kSuccess : kResourceFileMissing;
  if (lastError == kSuccess) current = file;
}

Status ResourceError() { return lastError; }
Status SetResourceError(Status status) { return lastError = status; }

const Resource* FindResource(FourCC type, i16 id) { return Search(type, id).resource; }

Handle GetResource(FourCC type, i16 id) {
  lastError = kResourceMissing;
  const Place place = Search(type, id);
  return place.resource ? GetFrom(*place.file, place.resource) : nullptr;
}

Handle GetResourceFromCurrentFile(FourCC type, i16 id) {
  lastError = kResourceMissing;
  OpenFile* file = FindFile(current);
  return file ? GetFrom(*file, file->resources->Find(type, id)) : nullptr;
}

Handle GetIndexedResource(FourCC type, i16 index) {
  lastError = kResourceMissing;
  OpenFile* file = FindFile(current);
  if (!file) return nullptr;
  for (const Resource& resource : file->resources->resources)
    if (resource.type == type && --index == 0) return GetFrom(*file, &resource);
  return nullptr;
}

void SetResourceLoading(bool on) { loadContents = on; }

void LoadResource(Handle handle) {
  lastError = kSuccess;
  WithAttached(handle, [&](OpenFile&, auto entry) { LoadContents(*entry->first, handle); });
}

bool ForgetResource(Handle handle) {
  return WithAttached(handle, [](OpenFile& file, auto entry) { file.loaded.erase(entry); });
}

Status CopyListedString(const Resource* list, i16 index, u8* text) {
  const u8* found = list ? StringInList(list->bytes, index) : nullptr;
  if (found)
    std::copy_n(found, 1 + *found, text);
  else
    *text = 0;
  return lastError = found ? kSuccess : kResourceMissing;
}
