#pragma once

#include <functional>
#include <memory>
#include <string>

#include "host/types.h"
#include "standin/resources/resource_text.h"

// Resource files that are open. Each open gives a reference of its own and makes the file current;
// closing the current one makes the one opened before it current.

ResFile OpenResourceFile(std::shared_ptr<const ResourceSet> resources);
// A file to which resources can be added; `store` gets all of them when the changes are to last.
using ResourceStore = std::function<Status(const ResourceSet& resources)>;
ResFile OpenWritableResourceFile(ResourceSet resources, ResourceStore store);
void CloseResourceFile(ResFile file);                          // stores its changes
std::shared_ptr<const ResourceSet> ResourcesOf(ResFile file);  // null for a file that is not open

ResFile CurrentResourceFile();
void UseResourceFile(ResFile file);

// The status of the last use of a resource; setting it answers it.
Status ResourceError();
Status SetResourceError(Status status);

// These two look in the current file, then in those opened before it.
const Resource* FindResource(FourCC type, i16 id);
Handle GetResource(FourCC type, i16 id);
// These look in the current file alone; the index counts from 1.
Handle GetResourceFromCurrentFile(FourCC type, i16 id);
Handle GetIndexedResource(FourCC type, i16 index);

// While loading is off, handles are got without their contents.
void SetResourceLoading(bool on);
void LoadResource(Handle handle);

// Gives the handle to the current file, in place of a resource of that type and id.
Status AddResource(Handle handle, FourCC type, i16 id, std::string name);
// Stores the file of a resource, with what its handle holds now.
Status WriteResource(Handle handle);
Status StoreResourceFile(ResFile file);  // does nothing without changes

// Takes a handle out of its file, and tells whether it belonged to one.
bool ForgetResource(Handle handle);

// The index-th text of a string list, which may be null; an empty one where there is none.
Status CopyListedString(const Resource* list, i16 index, u8* text);
