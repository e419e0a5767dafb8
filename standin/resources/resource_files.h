#pragma once

#include <memory>
#include <string>

#include "host/types.h"
#include "standin/resources/resource_text.h"

// Resource files that are open. Each open gives a reference of its own and makes the file current;
// closing the current one makes the one opened before it current.

ResFile OpenResourceFile(std::shared_ptr<const ResourceSet> resources);
void CloseResourceFile(ResFile file);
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

// Takes a handle out of its file, and tells whether it belonged to one.
bool ForgetResource(Handle handle);

// The index-th text of a string list, which may be null; an empty one where there is none.
Status CopyListedString(const Resource* list, i16 index, u8* text);
