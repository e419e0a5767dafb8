#pragma once

#include <span>

#include "host/image_records.h"
#include "standin/drawing/regions.h"

Status MaxCompressedSize(PixMapHandle source, const Rect* rect, i16 depth, u32 quality,
                         FourCC codecType, Component codec, u32* size);

// Compresses one image and fills the description; rect null = all of the source.
Status CompressImage(PixMapHandle source, const Rect* rect, i16 depth, u32 quality,
                     FourCC codecType, Component codec, ColourTable table, u32 flags,
                     i32 bufferSize, const CodecFlushRecord* flush,
                     const CodecProgressRecord* progress, ImageDescHandle description, void* data);

// Draws one compressed image; source null = all of it, clip null = the whole destination.
Status DecompressImage(std::span<const u8> data, ImageDescHandle description,
                       const PixMap& destination, const Rect* source, const Rect& destinationRect,
                       i16 mode, const Region* clip);
