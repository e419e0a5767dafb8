#pragma once

#include <filesystem>

#include "host/types.h"
#include "standin/data/places.h"

// Opens a file of resources in their binary form (resources/resource_bytes.h) and makes it the
// current one; for writing, a missing file is made. A file of anything else has no resource part
// here and cannot get one: kResourceFileMissing.
Status OpenStoredResources(const std::filesystem::path& path, PlaceAccess access, ResFile& file);
