#pragma once

#include <vector>

#include "host/image_records.h"

// A map of 24 bits that begins at (0, 0) as a PNG file (ISO/IEC 15948); std::bad_alloc without
// memory.
std::vector<u8> PngFile(const PixMap& pixels);
