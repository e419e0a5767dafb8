#include "settings/stdc/handlers.h"

namespace stdc {

// Without a source, or with an empty part of it, there is no test image any more.
ComponentResult SetTestImage(Settings* settings, const Source& source, const Rect* part,
                             i16 flags) {
  TestImage& image = settings->testImage;
  image.changed = true;
  image.source = {};
  if ((part && HostRectIsEmpty(part)) || source.kind == Source::kNone) return 0;

  Rect frame{};
  if (const Status status = GetFrame(source, &frame)) return status;
  if (HostRectIsEmpty(&frame)) return -1;
  image = {source, frame, part ? *part : frame, static_cast<u16>(flags), true};
  return 0;
}

ComponentResult SetTestImagePicture(Settings* settings, PictureHandle picture, const Rect* part,
                                    i16 flags) {
  return SetTestImage(settings, Source::Picture(picture), part, flags);
}

ComponentResult SetTestImageFile(Settings* settings, i16 file, const Rect* part, i16 flags) {
  return SetTestImage(settings, Source::File(file), part, flags);
}

ComponentResult SetTestImagePixMap(Settings* settings, PixMapHandle map, const Rect* part,
                                   i16 flags) {
  return SetTestImage(settings, Source::Pixels(map), part, flags);
}

}  // namespace stdc
