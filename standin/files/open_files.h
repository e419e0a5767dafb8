#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/types.h"

// Files that clients opened, by the reference that they got.

// All bytes, whatever the current position; nothing for a reference that is not open.
std::optional<std::vector<u8>> ReadOpenFile(i16 reference);

// Replaces all bytes.
Status WriteOpenFile(i16 reference, std::span<const u8> bytes);
