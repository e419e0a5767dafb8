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

// While one of these lives, drawing is drawn: it is the host's own, and no part of a recording.
class RecordingPause {
 public:
  RecordingPause();
  ~RecordingPause();
  RecordingPause(const RecordingPause&) = delete;
  RecordingPause& operator=(const RecordingPause&) = delete;
};
