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

// Takes a resource out of its file when its handle is released by a memory routine.
void ForgetResource(Handle handle);
