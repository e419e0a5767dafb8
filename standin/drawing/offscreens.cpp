/*
 * Builds an offscreen port with its pixel map, pixels and colours in one object, and takes it
 * apart again. ReleaseOffscreen also serves as the way back when NewOffscreen runs out of memory
 * halfway, so it has to cope with a port that is only partly filled.
 */
#include "standin/drawing/offscreens.h"

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/memory/objects.h"

OffscreenPort* OffscreenOf(Port port) { return ObjectAs<OffscreenPort>(port); }

Status NewOffscreen(Offscreen* world, FourCC format, const Rect& bounds, ColourTable table,
                    void* pixels, i32 rowBytes) {
  *world = nullptr;
  const i16 depth = static_cast<i16>(format);  // where it is indexed, this names its standard table
  format = FormatOfDepth(static_cast<i32>(format));
  if (IsEmpty(bounds) || BitsPerPixel(format) == 0) return kBadParameter;
  const i32 height = HeightOf(bounds);
  // Rows are padded to a multiple of 16 bytes: 33 bytes take 48. Given pixels keep the caller's
  // row length.
  if (!pixels) rowBytes = static_cast<i32>((RowLength(format, WidthOf(bounds)) + 15) & ~15u);

  OffscreenPort* offscreen = NewObject<OffscreenPort>(bounds);
  if (!offscreen) return kOutOfMemory;
  PortState& state = offscreen->state;
  state.pixels.pixelFormat = format;
  state.pixels.pixelSize = static_cast<i16>(BitsPerPixel(format));
  state.pixels.horizontalResolution = state.pixels.verticalResolution = 72 << 16;
  state.pixels.extension = &state.extension;
  state.extension.size = sizeof state.extension;
  SetRowBytes(&state.pixels, rowBytes);

  // Only pixels made here are noted as owned; for the caller's the field stays null. The product
  // is taken in 64 bits, as it can exceed an i32.
  if (!pixels) offscreen->ownedPixels = pixels = heap.NewBlock(u64(rowBytes) * height, true);
  state.pixels.base = pixels;
  if (format <= 8) state.pixels.colours = table ? CopyColourTable(table) : NewStandardTable(depth);
  *world = offscreen;
  if (pixels && (format > 8 || state.pixels.colours)) return kSuccess;
  ReleaseOffscreen(*world);
  *world = nullptr;
  return kOutOfMemory;
}

void ReleaseOffscreen(Offscreen world) {
  OffscreenPort* offscreen = OffscreenOf(world);
  if (!offscreen) return;
  // The current port must not go on pointing at a deleted object.
  if (CurrentPort() == world) SetCurrentPort(nullptr);
  heap.ReleaseHandle(offscreen->state.pixels.colours);
  heap.ReleaseBlock(offscreen->ownedPixels);
  DeleteObject(offscreen);
}
