#pragma once

#include "host/image_records.h"

// How compressors and decompressors read the host's requests.

// How a pixel map's format is called: by its code, or by its depth where it has none.
inline FourCC FormatOf(const PixMap& map) {
  return map.pixelFormat != 0 ? map.pixelFormat : static_cast<FourCC>(map.pixelSize);
}

inline ImageFormatDesc& DescriptionOf(ImageDescHandle description) {
  return *static_cast<ImageFormatDesc*>(*description);
}

constexpr u32 kFirstBand = 1, kLastBand = 2;  // in a request's condition flags
