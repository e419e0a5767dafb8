#pragma once

#include <span>
#include <vector>

#include "host/image_records.h"
#include "support/atoms.h"

// A picture is a u16 size, its frame as four big-endian i16, and then what was drawn while it was
// recorded, as atoms: 'eras' and 'fram' {rectangle}, 'bits' {source and destination rectangles,
// mode, pixels} and 'comp' {the same with a compressed image}. A picture file holds these bytes.

constexpr std::size_t kPictureHeaderSize = 10;

std::vector<u8> PictureBytes(const Rect& frame, std::span<const u8> atoms);
Rect FrameOfPicture(std::span<const u8> picture);  // which has a header

void AppendRect(AtomBuilder* atoms, const Rect& rect);
Rect ReadRect(ByteReader* reader);

void StorePixels(AtomBuilder* atoms, const PixMap& source, const Rect& sourceRect,
                 const Rect& destinationRect, i16 mode);
void StoreCompressed(AtomBuilder* atoms, std::span<const u8> data, std::span<const u8> description,
                     const Rect& source, const Rect& destination, i16 mode);
