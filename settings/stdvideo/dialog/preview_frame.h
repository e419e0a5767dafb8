#pragma once

#include "settings/preview/preview.h"
#include "settings/stdvideo/instance.h"

namespace stdvideo {

// Compresses 32-bit pixels as an exporter would with the stored settings, but in one pass.
Status CompressPreviewFrame(Video& video, PixMapHandle pixels,
                            settings::preview::CompressedImage* image);

}  // namespace stdvideo
