#pragma once

#include <filesystem>
#include <string>

#include "host/owned_instance.h"

// In small letters, as ".mov".
std::string ExtensionOf(const std::filesystem::path& file);

// The extensions of the files that exporters write, and of those that can also be opened, as
// " .dv .mov".
std::string WrittenExtensions();
std::string OpenedExtensions();

// The registered exporter whose files have the extension of this one; none for others. For that of
// a graphics exporter it is the exporter of image sequences, set to write such images.
OwnedInstance OpenExporterFor(const std::filesystem::path& file);
