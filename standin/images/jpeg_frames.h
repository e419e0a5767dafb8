#pragma once

#include <span>

#include "host/image_records.h"

// Decodes 'jpeg' into a map of 32 bits and of the picture's size, through libjpeg: the Windows
// build has none, and so no such function. Of a damaged frame it draws what it can.
Status DrawJpegFrame(ImageDescHandle, std::span<const u8> frame, const PixMap& pixels);
