#pragma once

#include <filesystem>

#include "standin/data/places.h"

// A file, which need not exist yet. Nothing is buffered: several places over one file see each
// other's writes, and a full disk shows in the write that meets it.
SharedPlace NewFilePlace(const std::filesystem::path& path, PlaceAccess access);

// Makes the file, or empties the one that is there.
Status MakeEmptyFile(const std::filesystem::path& path);
