/*
 * Makes input for tests of the import: one function records a picture by stretching a single pixel
 * over its frame, the other stores such pictures as the 'PICT' resources of a file.
 */
#pragma once

#include "dialogs/drawing_in.h"
#include "export/offscreen.h"
#include "formats/client_resources.h"
#include "host/rectangles.h"
#include "standin/movies/movie_testing.h"

// A picture whose frame is filled with one gray or, at depth 8, with the last standard colour.
inline OwnedHandle NewGrayPicture(const Rect& frame, u8 level, u32 depth = 32) {
  const Rect one = RectOfSize(1, 1);
  // At depth 8 the first byte is the whole pixel, so 255 picks the last colour and level has no
  // effect.
  u8 pixel[4] = {255, level, level, level};
  OwnedOffscreen world;
  HostOffscreenNewFromPixels(world.Out(), depth, &one, nullptr, nullptr, 0, pixel, sizeof pixel);
  const DrawingIn drawing(world.Get());
  OwnedHandle picture(HostPictureRecordBegin(&frame));
  const PixMapHandle map = HostOffscreenPixmap(world.Get());
  HostPixelsCopy(map, map, &one, &frame, kCopyMode, nullptr);
  HostPictureRecordEnd();
  return picture;
}

template <class... Pictures>
void WritePicsFile(const std::filesystem::path& file, Pictures... pictures) {
  // Resources of an earlier file would otherwise stay beside the new ones, which are numbered from
  // 128 again.
  std::filesystem::remove(file);
  formats::ClientResources resources;
  resources.Open(AliasOf(file).Get(), formats::ClientResources::kReadAndWrite);
  [[maybe_unused]] i16 id = 128;
  (HostResourceAdd(pictures.Take(), 'PICT', id++, nullptr), ...);
}
