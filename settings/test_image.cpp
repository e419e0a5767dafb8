/*
 * Finds the frame of a source image and sets which part of it is the test image. Set clears the
 * old image first and fills in the new one only if its frame has an area, so after a failure there
 * is none.
 */
#include "settings/test_image.h"

#include "host/drawing.h"
#include "host/handle_bytes.h"
#include "support/byte_reader.h"

namespace settings {

Status GetFrame(const Source& source, Rect* frame) {
  switch (source.kind) {
    case Source::kPicture: {
      ByteReader reader(HandleBytes(source.picture));
      // The frame follows two bytes that are not needed here, so ten bytes must be there.
      reader.Skip(2);
      frame->top = reader.Big<i16>();
      frame->left = reader.Big<i16>();
      frame->bottom = reader.Big<i16>();
      frame->right = reader.Big<i16>();
      // One check at the end covers all the reads; the frame is not to be used if it fails.
      return reader.Ok() ? 0 : -1;
    }
    case Source::kPictureFile:
      return HostPictureFileGetFrame(source.file, frame, nullptr);
    case Source::kPixMap:
      *frame = (*source.pixMap)->bounds;
      return kSuccess;
    case Source::kNone:
      break;
  }
  return kBadParameter;
}

Status TestImage::Set(const Source& image, const Rect* part, i16 imageFlags) {
  *this = {};
  // Marked before the early returns, since losing the image is a change for the dialog too.
  changed = true;
  if ((part && HostRectIsEmpty(part)) || image.kind == Source::kNone) return kSuccess;

  Rect whole{};
  if (const Status status = GetFrame(image, &whole)) return status;
  if (HostRectIsEmpty(&whole)) return -1;
  *this = {image, whole, part ? *part : whole, static_cast<u16>(imageFlags), true};
  return kSuccess;
}

}  // namespace settings
