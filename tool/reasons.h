#pragma once

#include <filesystem>
#include <string>

#include "support/status.h"

// Why something failed, in words where there are some.
std::string ReasonOf(Status status);
// The same for a file, of which the status alone does not tell why it cannot be opened. Of a pipe
// or a device, kNoHandler tells that it is one.
std::string ReasonOf(Status status, const std::filesystem::path& file);
