#pragma once

#include <span>

#include "host/image_records.h"

// A picture is a u16 size, its frame as four big-endian i16, and then what was drawn while it was
// recorded, as atoms: 'eras' {rectangle}, 'bits' {source and destination rectangles, mode, pixels}
// and 'comp' {the same with a compressed image}.

// Each answers whether a picture is being recorded, which has then taken the drawing.
bool RecordErase(const Rect& rect);
bool RecordPixels(const PixMap& source, const Rect& sourceRect, const Rect& destinationRect,
                  i16 mode);
bool RecordCompressedImage(std::span<const u8> data, ImageDescHandle description,
                           const Rect* source, const Rect* destinationRect, i16 mode);
