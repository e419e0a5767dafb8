/*
 * Describes pixels in memory as a PixMap and finds rows and pixels in it. PixelStore ties such a
 * map to what it points to: its constructor and Over both end in Describe, which fills in the map,
 * and CopyOf builds on the constructor. Row lengths go through SetRowBytes and RowBytesOf, since
 * they may stand in either of two places.
 */
#include "standin/drawing/pixel_maps.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "standin/drawing/pixel_rows.h"

i32 RowBytesOf(const PixMap& map) {
  const i32 rowBytes = map.rowBytes & PixMap::kRowBytesMask;
  return rowBytes == 0 && map.extension ? map.extension->rowBytes : rowBytes;
}

void SetRowBytes(PixMap* map, i32 rowBytes) {
  const bool fits = rowBytes <= PixMap::kRowBytesMask;
  // A length that doesn't fit leaves 0 in the field, which sends RowBytesOf to the extension.
  map->rowBytes = static_cast<i16>(PixMap::kIsPixelMap | (fits ? rowBytes : 0));
  if (map->extension) map->extension->rowBytes = rowBytes;
}

u8* PixelAt(const PixMap& map, i32 x, i32 y) {
  // Rounds down to the byte that holds the pixel: at 4 bits, the fourth pixel gives 3 * 4 / 8 = 1.
  return static_cast<u8*>(map.base) + std::ptrdiff_t{y - map.bounds.top} * RowBytesOf(map) +
         i64{x - map.bounds.left} * BitsPerPixel(FormatOf(map)) / 8;
}

PixMap PartOfMap(const PixMap& map, const Rect& rect) {
  // The part keeps the row length, colours and extension of the whole map, so it is valid only as
  // long as they are.
  PixMap part = map;
  part.base = PixelAt(map, rect.left, rect.top);
  part.bounds = RectOfSize(WidthOf(rect), HeightOf(rect));
  return part;
}

PixelStore::PixelStore(FourCC format, i32 width, i32 height, i32 extraWidth, i32 extraHeight) {
  // Rows are padded to 16 bytes: 15 stay in 16, 18 take 32.
  const i32 rowBytes = static_cast<i32>((RowLength(format, width + extraWidth) + 15) & ~15u);
  const i64 size = i64{rowBytes} * (height + extraHeight);
  if (size > INT32_MAX) throw std::bad_alloc();
  pixels_ = ZeroedBytes(static_cast<std::size_t>(size));
  Describe(pixels_.data(), rowBytes, format, width, height);
}

PixelStore PixelStore::Over(const void* pixels, i32 rowBytes, FourCC format, i32 width,
                            i32 height) {
  PixelStore store;
  store.Describe(pixels, rowBytes, format, width, height);
  return store;
}

PixelStore PixelStore::CopyOf(const PixMap& map) {
  const Rect& bounds = map.bounds;
  PixelStore copy(FormatOf(map), WidthOf(bounds), HeightOf(bounds));
  // The bounds must be set before the loop, because PixelAt counts from them.
  copy.map_.bounds = bounds;
  copy.map_.colours = map.colours;
  copy.extension_->gamma = GammaOf(map);
  // Goes row by row, as the two maps may pad their rows differently.
  for (i32 y = bounds.top; y < bounds.bottom; ++y)
    std::memcpy(PixelAt(copy.map_, bounds.left, y), PixelAt(map, bounds.left, y),
                RowLength(FormatOf(map), WidthOf(bounds)));
  return copy;
}

void PixelStore::KeepColours(HeapHandle colours) {
  colours_ = std::move(colours);
  map_.colours = colours_.get();
}

void PixelStore::Describe(const void* pixels, i32 rowBytes, FourCC format, i32 width, i32 height) {
  extension_->size = sizeof *extension_;
  map_.base = const_cast<void*>(pixels);
  map_.bounds = RectOfSize(width, height);
  map_.pixelSize = static_cast<i16>(BitsPerPixel(format));
  map_.pixelFormat = format;
  map_.horizontalResolution = map_.verticalResolution = 72 << 16;
  map_.extension = extension_.get();
  // Comes after the extension is attached, or a long row would have nowhere to stand.
  SetRowBytes(&map_, rowBytes);
}
