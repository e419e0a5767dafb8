/*
 * Makes a picture of a frame by laying an offscreen world over the frame's bytes and copying its
 * pixels while a recording is open.
 */
#pragma once

#include "codecs/film_testing.h"
#include "host/owned_handle.h"
#include "host/owned_offscreen.h"
#include "host/rectangles.h"

// A frame of 32 bits as a recorded picture, for previews.
inline OwnedHandle PictureOf(film::Frame& frame) {
  const Rect bounds = RectOfSize(frame.width, frame.height);
  OwnedOffscreen world;
  HostOffscreenNewFromPixels(world.Out(), 32, &bounds, nullptr, nullptr, 0, frame.bytes.data(),
                             frame.RowBytes());
  const PixMapHandle pixels = HostOffscreenPixmap(world.Get());
  OwnedHandle picture(HostPictureRecordBegin(&bounds));
  // Source and destination are the same, so the copy leaves the frame's pixels as they are.
  HostPixelsCopy(pixels, pixels, &bounds, &bounds, 0, nullptr);
  HostPictureRecordEnd();
  return picture;
}
