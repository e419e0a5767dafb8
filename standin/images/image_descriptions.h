#pragma once

#include <optional>
#include <span>

#include "host/image_records.h"

// Whether a caller's handle holds a description; only then it may be read.
bool IsDescription(ImageDescHandle handle);

// The picture's rectangle, from (0, 0).
Rect BoundsOf(ImageDescHandle description);

// Makes the handle a description without extensions: 72 dpi, one frame, no colour table.
Status ResetDescription(ImageDescHandle description, FourCC codecType, i32 width, i32 height,
                        i16 depth);

// The data of the index-th (from 1) extension of a type. Extensions follow the 86 bytes of the
// record: u32 size with this 8-byte header, u32 type, data; size and type in native order.
std::optional<std::span<u8>> FindExtension(ImageDescHandle description, FourCC type, i32 index);
Status AddExtension(ImageDescHandle description, FourCC type, std::span<const u8> data);
Status RemoveExtension(ImageDescHandle description, FourCC type, i32 index);

// Stores a copy of the table in the description; null removes it.
Status SetDescriptionColours(ImageDescHandle description, ColourTable table);
// A copy of the table that the description has or names; null when it needs none.
Status GetDescriptionColours(ImageDescHandle description, ColourTable* table);

// Extensions as values in native order, and the sizes that follow from them.
Status GetDescriptionProperty(ImageDescHandle description, FourCC propertyClass, FourCC id,
                              u32 size, void* value, u32* used);
Status SetDescriptionProperty(ImageDescHandle description, FourCC propertyClass, FourCC id,
                              u32 size, const void* value);

// A new description of the map's pixels.
Status DescribePixMap(PixMapHandle map, ImageDescHandle* description);
