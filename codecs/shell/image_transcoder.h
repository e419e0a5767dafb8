#pragma once

#include "host/image_records.h"

// What the image transcoders have in common.

// Puts a copy of the source's description, with another codec type, into *target.
Status CopyDescription(ImageDescHandle source, FourCC codecType, ImageDescHandle* target);

// Gives a converted frame back; null is allowed.
ComponentResult DisposeTranscodedData(void* transcoder, void* converted);
