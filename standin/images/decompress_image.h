#pragma once

#include <span>

#include "host/image_records.h"

// Draws one compressed image; source null = all of it, clip null = the whole destination.
Status DecompressImage(std::span<const u8> data, ImageDescHandle description,
                       const PixMap& destination, const Rect* source, const Rect& destinationRect,
                       i16 mode, const Rect* clip);
