#pragma once

#include <optional>
#include <span>

#include "host/image_records.h"

// The picture that takes all drawing until the recording ends; null without memory.
PictureHandle BeginRecording(const Rect& frame);
// Fills the picture's handle; nothing when no picture is being recorded.
std::optional<Status> EndRecording();

// Each answers whether a picture is being recorded, which has then taken the drawing.
bool RecordRect(FourCC kind, const Rect& rect);  // 'eras' or 'fram'
bool RecordPixels(const PixMap& source, const Rect& sourceRect, const Rect& destinationRect,
                  i16 mode);
bool RecordCompressedImage(std::span<const u8> data, ImageDescHandle description,
                           const Rect& source, const Rect& destination, i16 mode);
