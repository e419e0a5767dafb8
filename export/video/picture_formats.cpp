/*
 * Tells from the codec type alone whether pictures are uncompressed, and whether a format has only
 * key frames: a fixed list of codecs, and whatever counts as uncompressed.
 */
#include "export/video/picture_formats.h"

#include <algorithm>

#include "host/images.h"

namespace exporting {

bool IsUncompressed(FourCC codecType) {
  PixelFormatRegistration info{};
  info.size = sizeof info;
  return codecType == 'raw ' || HostPixelFormatInfo(codecType, &info) == kSuccess;
}

bool NeverHasDifferences(FourCC codecType) {
  constexpr FourCC kCompressed[] = {'jpeg', 'mjpa', 'mjpb', 'avr ', 'dmb1', 'png ', 'tiff', 'dvc ',
                                    'dvcp', 'dvpp', 'dv5n', 'dv5p', 'dvh5', 'dvh6', 'dvhp', 'dvhq'};
  return std::ranges::count(kCompressed, codecType) || IsUncompressed(codecType);
}

}  // namespace exporting
