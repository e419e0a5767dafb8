/*
 * Finds the frame of an image by the kind of its Source: parsed from a picture's bytes, asked of
 * the host for a file, or copied from a pix map's bounds. A Source of kind kNone gets
 * kBadParameter.
 */
#include "settings/stdc/source.h"

#include "host/handle_bytes.h"
#include "support/byte_reader.h"

namespace stdc {

Status GetFrame(const Source& source, Rect* frame) {
  switch (source.kind) {
    case Source::kPicture: {
      ByteReader reader(HandleBytes(source.picture));
      // A picture starts with a 16-bit size, which is not needed here; its frame follows as four
      // big-endian numbers.
      reader.Skip(2);
      frame->top = reader.Big<i16>();
      frame->left = reader.Big<i16>();
      frame->bottom = reader.Big<i16>();
      frame->right = reader.Big<i16>();
      // The reads are checked together, so on failure the frame may already hold partial values.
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

}  // namespace stdc
