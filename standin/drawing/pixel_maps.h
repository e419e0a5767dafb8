#pragma once

#include <memory>
#include <vector>

#include "host/image_records.h"
#include "standin/drawing/regions.h"
#include "standin/memory/handles.h"
#include "standin/memory/zeroed_bytes.h"

constexpr bool IsMapSize(i32 width, i32 height) {
  return width > 0 && width <= INT16_MAX && height > 0 && height <= INT16_MAX;
}

constexpr Fixed kScreenGamma = 0x23333;  // 2.2, of today's screens: of a map that tells none
inline Fixed GammaOf(const PixMap& map) { return map.extension ? map.extension->gamma : 0; }

i32 RowBytesOf(const PixMap& map);
void SetRowBytes(PixMap* map, i32 rowBytes);  // above 32767 they stand in the map's extension

// The first byte of the row, and of the pixel in it, by the map's own coordinates.
u8* PixelAt(const PixMap& map, i32 x, i32 y);

// The part of a map inside the rectangle, which lies in the map, as a map that begins at (0, 0).
// Formats of less than a byte a pixel need a left edge on a byte.
PixMap PartOfMap(const PixMap& map, const Rect& rect);

// A map that begins at (0, 0), with all that it points to. std::bad_alloc without memory.
class PixelStore {
 public:
  // With pixels of its own, all zero; extraWidth and extraHeight lie behind the map's bounds.
  PixelStore(FourCC format, i32 width, i32 height, i32 extraWidth = 0, i32 extraHeight = 0);
  // Over pixels that stay the caller's.
  static PixelStore Over(const void* pixels, i32 rowBytes, FourCC format, i32 width, i32 height);
  // With the pixels, the bounds and the gamma of a map; the colour table stays that map's.
  static PixelStore CopyOf(const PixMap& map);

  PixMap& Map() { return map_; }
  const PixMap& Map() const { return map_; }

  void KeepColours(HeapHandle colours);
  void KeepFrame(std::vector<u8> frame) { frame_ = std::move(frame); }  // that it is over

 private:
  PixelStore() = default;
  void Describe(const void* pixels, i32 rowBytes, FourCC format, i32 width, i32 height);

  ZeroedBytes pixels_;
  std::vector<u8> frame_;
  std::unique_ptr<PixMapExtension> extension_ = std::make_unique<PixMapExtension>();
  HeapHandle colours_;
  PixMap map_{};
};
