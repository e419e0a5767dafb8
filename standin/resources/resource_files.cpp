#include "standin/resources/resource_files.h"

#include <algorithm>
#include <map>
#include <utility>

#include "standin/memory/handles.h"

namespace {

struct OpenFile {
  ResFile number;
  std::shared_ptr<const ResourceSet> resources;
  std::map<const Resource*, Handle> loaded;  // handles that still belong to the file

  ResourceSet* writable = nullptr;  // the same resources, when they may change
  ResourceStore store = {};
  bool changed = false;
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

// The resource of that type and id, which is new if need be.
Resource& ResourceToChange(OpenFile& file, FourCC type, i16 id) {
  file.changed = true;
  for (Resource& resource : file.writable->resources)
    if (resource.type == type && resource.id == id) return resource;
  return file.writable->resources.emplace_back(Resource{type, id, {}});
}

}  // namespace

ResFile OpenResourceFile(std::shared_ptr<const ResourceSet> resources) {
  do lastNumber = lastNumber == INT16_MAX ? 1 : lastNumber + 1;
  while (FindFile(lastNumber));
  files.push_back({lastNumber, std::move(resources), {}});
  return current = lastNumber;
}

ResFile OpenWritableResourceFile(ResourceSet resources, ResourceStore store) {
  const auto own = std::make_shared<ResourceSet>(std::move(resources));
  const ResFile number = OpenResourceFile(own);
  files.back().writable = own.get();
  files.back().store = std::move(store);
  return number;
}

void CloseResourceFile(ResFile number) {
  const auto file = std::ranges::find(files, number, &OpenFile::number);
  if (file == files.end()) return;
  if (file->changed) StoreResourceFile(number);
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

Status AddResource(Handle handle, FourCC type, i16 id, std::string name) {
  OpenFile* file = FindFile(current);
  if (!file || !file->writable) return lastError = kCannotOpenFile;
  if (!heap.IsHandle(handle) || WithAttached(handle, [](OpenFile&, auto) {}))
    return lastError = kBadParameter;
  lastError = kOutOfMemory;  // should the copy throw
  std::vector<u8> bytes = CopyOfContents(handle);
  Resource& resource = ResourceToChange(*file, type, id);
  resource = {type, id, std::move(bytes), std::move(name)};
  if (const Handle replaced = std::exchange(file->loaded[&resource], handle))
    heap.ReleaseHandle(replaced);
  return lastError = kSuccess;
}

Status WriteResource(Handle handle) {
  lastError = kResourceMissing;
  WithAttached(handle, [&](OpenFile& file, auto entry) {
    lastError = kCannotOpenFile;
    if (!file.writable) return;
    const Resource& resource = *entry->first;
    if (*handle) {
      const std::span<const u8> contents = heap.Contents(handle);
      ResourceToChange(file, resource.type, resource.id)
          .bytes.assign(contents.begin(), contents.end());
    }
    StoreResourceFile(file.number);
  });
  return lastError;
}

Status StoreResourceFile(ResFile number) {
  OpenFile* file = FindFile(number);
  if (!file) return lastError = kResourceFileMissing;
  lastError = kOutOfMemory;  // should the store throw
  lastError = file->changed ? file->store(*file->resources) : kSuccess;
  file->changed = lastError != kSuccess;
  return lastError;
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
