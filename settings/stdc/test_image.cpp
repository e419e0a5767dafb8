/*
 * Accepts the client's test image in three forms, wraps each in a Source and passes it with the
 * part and flags to the same testImage, whose answer is returned. A null handle or a file number
 * of 0 arrives there as kind kNone.
 */
#include "settings/stdc/handlers.h"

namespace stdc {

ComponentResult SetTestImagePicture(Settings* settings, PictureHandle picture, const Rect* part,
                                    i16 flags) {
  return settings->testImage.Set(Source::Picture(picture), part, flags);
}

ComponentResult SetTestImageFile(Settings* settings, i16 file, const Rect* part, i16 flags) {
  return settings->testImage.Set(Source::File(file), part, flags);
}

ComponentResult SetTestImagePixMap(Settings* settings, PixMapHandle map, const Rect* part,
                                   i16 flags) {
  return settings->testImage.Set(Source::Pixels(map), part, flags);
}

}  // namespace stdc
