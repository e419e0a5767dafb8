#pragma once

#include <utility>

#include "export/data_file.h"
#include "export/progress.h"
#include "formats/frame_rate.h"
#include "host/handle_bytes.h"

namespace image_sequence {

struct Settings {
  Fixed frameRate = formats::kRateNotSet;  // 0 = an image for each sample
  FourCC format = 'PNGf';                  // the subtype of a graphics exporter
  OwnedHandle imageSettings;               // a container as that made it; may be none
  bool spaceBeforeNumber = true;

  // Settings that were made for another format are dropped.
  void ChooseFormat(FourCC chosen) {
    if (std::exchange(format, chosen) != chosen) imageSettings.Reset();
  }
};

// Throws std::bad_alloc.
inline Settings CopyOf(const Settings& settings) {
  return {settings.frameRate, settings.format, CopyOfHandle(settings.imageSettings.Get()),
          settings.spaceBeforeNumber};
}

// Opens the graphics exporter of a format, with the settings in a container if there is one.
Status OpenGraphicsExporter(FourCC format, AtomContainer settings, OwnedInstance& exporter);

// Has a graphics exporter write the frames of a source into the target's folder, under names made
// from the target's, at a rate or, for 0, an image for each sample. After a failure the files so
// far stay. The target only lends its name. Where the images replace it, it is deleted once there
// is a frame: a client may have made it empty beforehand.
Status Export(const Settings& settings, Fixed rate, const formats::DataSource& video,
              exporting::DataRef target, bool replacesTarget, exporting::ProgressClient client);

}  // namespace image_sequence
