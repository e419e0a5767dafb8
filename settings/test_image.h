#pragma once

#include "host/images.h"

namespace settings {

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

// What a settings dialog previews, and what default settings are derived from.
struct TestImage {
  Source source;
  Rect frame{};  // of the whole source
  Rect rect{};   // the part to show
  u16 flags = 0;
  bool changed = false;  // since the dialog last looked

  // Without a source, or with an empty part of it, there is no test image any more. -1 for a source
  // whose frame is empty.
  Status Set(const Source& image, const Rect* part, i16 imageFlags);
};

}  // namespace settings
