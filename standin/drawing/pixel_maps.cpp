#include "standin/drawing/pixel_maps.h"

#include <algorithm>
#include <cstring>

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_rows.h"

namespace {

constexpr i32 kLongestInMap = PixMap::kRowBytesMask;

// How many pixels share the smallest run of whole bytes.
i32 PixelsPerUnit(FourCC format) {
  if (format < 8) return 8 / static_cast<i32>(format);
  return format == 'yuvs' || format == 'yuvu' || format == '2vuy' ? 2 : 1;
}

// Fills the part of the destination's rectangle that is visible.
void CopyPart(const PixMap& source, const Rect& sourceRect, const PixMap& destination,
              const Rect& destinationRect, const Rect& visible) {
  const FourCC from = FormatOf(source), to = FormatOf(destination);
  const i32 width = WidthOf(source.bounds), copied = WidthOf(visible);
  const auto nearest = [](i32 at, i32 destinationSize, i32 sourceSize, i32 origin, i32 limit) {
    return std::clamp<i32>(
        origin + static_cast<i32>((i64{at} * 2 + 1) * sourceSize / (2 * destinationSize)), 0,
        limit - 1);
  };
  std::vector<i32> columns(copied);
  for (i32 x = 0; x < copied; ++x)
    columns[x] = nearest(visible.left + x - destinationRect.left, WidthOf(destinationRect),
                         WidthOf(sourceRect), sourceRect.left - source.bounds.left, width);

  const Palette sourcePalette = PaletteOf(source), destinationPalette = PaletteOf(destination);
  const i32 unit = PixelsPerUnit(to);
  // Pixels that share bytes with the first or the last one are read first and written back.
  const i32 lead = (visible.left - destination.bounds.left) % unit;
  const i32 tail = (unit - (lead + copied) % unit) % unit;
  const bool wholeUnits = lead == 0 && columns[0] % unit == 0 &&
                          (copied % unit == 0 || visible.right == destination.bounds.right);
  const bool sameBytes = from == to && wholeUnits && sourcePalette == destinationPalette &&
                         columns.back() - columns.front() == copied - 1 &&
                         WidthOf(sourceRect) == WidthOf(destinationRect);
  std::vector<Argb> read(width), written(lead + copied + tail);
  for (i32 y = visible.top; y < visible.bottom; ++y) {
    const i32 row =
        nearest(y - destinationRect.top, HeightOf(destinationRect), HeightOf(sourceRect),
                sourceRect.top - source.bounds.top, HeightOf(source.bounds));
    const u8* sourceRow = static_cast<u8*>(source.base) + std::ptrdiff_t{row} * RowBytesOf(source);
    u8* target = PixelAt(destination, visible.left - lead, y);
    if (sameBytes) {
      std::memcpy(target, sourceRow + i64{columns[0]} * BitsPerPixel(from) / 8,
                  RowLength(from, copied));
      continue;
    }
    ReadPixelRow(from, sourceRow, read, sourcePalette);
    if (lead + tail > 0) ReadPixelRow(to, target, written, destinationPalette);
    for (i32 x = 0; x < copied; ++x) written[lead + x] = read[columns[x]];
    WritePixelRow(to, written, target, destinationPalette);
  }
}

}  // namespace

i32 RowBytesOf(const PixMap& map) {
  const i32 rowBytes = map.rowBytes & PixMap::kRowBytesMask;
  return rowBytes == 0 && map.extension ? map.extension->rowBytes : rowBytes;
}

void SetRowBytes(PixMap* map, i32 rowBytes) {
  const bool fits = rowBytes <= kLongestInMap;
  map->rowBytes = static_cast<i16>(PixMap::kIsPixelMap | (fits ? rowBytes : 0));
  if (map->extension) map->extension->rowBytes = rowBytes;
}

u8* PixelAt(const PixMap& map, i32 x, i32 y) {
  return static_cast<u8*>(map.base) + std::ptrdiff_t{y - map.bounds.top} * RowBytesOf(map) +
         i64{x - map.bounds.left} * BitsPerPixel(FormatOf(map)) / 8;
}

PixMap PartOfMap(const PixMap& map, const Rect& rect) {
  PixMap part = map;
  part.base = PixelAt(map, rect.left, rect.top);
  part.bounds = RectOfSize(WidthOf(rect), HeightOf(rect));
  return part;
}

PixelStore::PixelStore(FourCC format, i32 width, i32 height, i32 extraWidth, i32 extraHeight) {
  const i32 rowBytes = static_cast<i32>((RowLength(format, width + extraWidth) + 15) & ~15u);
  pixels_.resize(std::size_t(rowBytes) * (height + extraHeight));
  extension_->size = sizeof *extension_;
  map_.base = pixels_.data();
  map_.bounds = RectOfSize(width, height);
  map_.pixelSize = static_cast<i16>(BitsPerPixel(format));
  map_.pixelFormat = format;
  map_.horizontalResolution = map_.verticalResolution = 72 << 16;
  map_.extension = extension_.get();
  SetRowBytes(&map_, rowBytes);
}

Status CopyPixels(const PixMap& source, const Rect& sourceRect, const PixMap& destination,
                  const Rect& destinationRect, const Region* clip) {
  if (BitsPerPixel(FormatOf(source)) == 0 || BitsPerPixel(FormatOf(destination)) == 0)
    return kCodecCannotDo;
  if (IsEmpty(sourceRect) || !source.base || !destination.base) return kSuccess;
  const Rect inMap = Intersection(destinationRect, destination.bounds);
  const Region visible = clip ? clip->Within(inMap) : Region(inMap);
  for (const Rect& part : visible.Parts())
    CopyPart(source, sourceRect, destination, destinationRect, part);
  return kSuccess;
}

void FillExtraPixels(const PixMap& map, i32 extraWidth, i32 extraHeight) {
  const FourCC format = FormatOf(map);
  const i32 width = WidthOf(map.bounds), height = HeightOf(map.bounds);
  const Palette palette = PaletteOf(map);
  std::vector<Argb> row(width + extraWidth);
  // The way through RGB would alter YUV pixels, so the picture's own bytes are not written back.
  std::vector<u8> padded(RowLength(format, width + extraWidth));
  const std::size_t kept = RowLength(format, width - width % PixelsPerUnit(format));
  for (i32 y = 0; extraWidth > 0 && y < height; ++y) {
    u8* bytes = PixelAt(map, map.bounds.left, map.bounds.top + y);
    ReadPixelRow(format, bytes, std::span(row).first(width), palette);
    std::fill(row.begin() + width, row.end(), row[width - 1]);
    WritePixelRow(format, row, padded.data(), palette);
    std::ranges::copy(std::span(padded).subspan(kept), bytes + kept);
  }
  const u8* last = PixelAt(map, map.bounds.left, map.bounds.top + height - 1);
  for (i32 y = 0; y < extraHeight; ++y)
    std::memcpy(PixelAt(map, map.bounds.left, map.bounds.top + height + y), last,
                RowLength(format, width + extraWidth));
}
