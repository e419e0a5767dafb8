#pragma once

#include "host/images.h"

namespace stdc {

// An image that a client wants to compress. It stays the client's.
struct Source {
  enum Kind : u16 { kNone, kPicture, kPictureFile, kPixMap } kind = kNone;
  PictureHandle picture = nullptr;
  i16 file = 0;
  PixMapHandle pixMap = nullptr;

  static Source Picture(PictureHandle picture) {
    return {.kind = picture ? kPicture : kNone, .picture = picture};
  }
  static Source File(i16 file) { return {.kind = file ? kPictureFile : kNone, .file = file}; }
  static Source Pixels(PixMapHandle map) { return {.kind = map ? kPixMap : kNone, .pixMap = map}; }
};

// -1 for a picture whose data are gone or too short to have a frame.
Status GetFrame(const Source& source, Rect* frame);

}  // namespace stdc
