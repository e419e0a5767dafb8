#pragma once

#include <filesystem>
#include <string>

#include "host/owned_instance.h"

// The registered exporter whose files have the extension of this one. For that of a graphics
// exporter it is the exporter of image sequences, set to write such images. Without any, `known`
// gets the extensions that there are, as " .avi .mov".
OwnedInstance OpenExporterFor(const std::filesystem::path& file, std::string& known);
