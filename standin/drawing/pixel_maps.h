#pragma once

#include <memory>
#include <vector>

#include "host/image_records.h"
#include "standin/drawing/regions.h"

i32 RowBytesOf(const PixMap& map);
void SetRowBytes(PixMap* map, i32 rowBytes);  // above 32767 they stand in the map's extension

// The first byte of the row, and of the pixel in it, by the map's own coordinates.
u8* PixelAt(const PixMap& map, i32 x, i32 y);

// The part of a map inside the rectangle, which lies in the map, as a map that begins at (0, 0).
// Formats of less than a byte a pixel need a left edge on a byte.
PixMap PartOfMap(const PixMap& map, const Rect& rect);

// A map of one format with pixels of its own, all zero.
class PixelStore {
 public:
  // extraWidth and extraHeight are pixels that lie behind the map's bounds in memory.
  PixelStore(FourCC format, i32 width, i32 height, i32 extraWidth = 0, i32 extraHeight = 0);
  PixMap& Map() { return map_; }
  const PixMap& Map() const { return map_; }

 private:
  std::vector<u8> pixels_;
  std::unique_ptr<PixMapExtension> extension_ = std::make_unique<PixMapExtension>();
  PixMap map_{};
};

// Copies between two maps, converting the format and scaling to the nearest pixel. What lies
// outside the destination's bounds or outside clip is left out; a map without pixels, as the screen
// has, gives and takes nothing.
Status CopyPixels(const PixMap& source, const Rect& sourceRect, const PixMap& destination,
                  const Rect& destinationRect, const Region* clip = nullptr);

// Repeats the last column and row of the map's bounds over the pixels that lie behind them.
void FillExtraPixels(const PixMap& map, i32 extraWidth, i32 extraHeight);
