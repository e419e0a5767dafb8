#pragma once

#include "export/offscreen.h"
#include "export/questions.h"
#include "host/images.h"

namespace formats {

// The size of the pictures that are written; what is 0 is not known yet.
struct OutputSize {
  i16 width = 0, height = 0;

  // What a video source wishes ('wdth', 'hegt') or else, unless the frames keep the size in which
  // they are stored, how large it shows its pictures ('swid', 'shgt').
  static OutputSize AskedOf(exporting::Questions& source, bool keepsStoredSize = false);
  // The latter alone.
  static OutputSize ShownBy(exporting::Questions& source);

  void TakeMissingFrom(ImageDescHandle description);
  Rect Bounds() const { return {0, 0, height, width}; }
};

// Frames of one description, decoded and scaled into an offscreen.
class DecodedPicture {
 public:
  // May be called again for another description. Depths up to 8 take their colours from the table.
  Status Begin(ImageDescHandle description, std::span<const u8> first, OutputSize size,
               u32 depth = 32, ColourTable colours = nullptr);
  // The frames that follow, until the next Begin.
  Status Deinterlace();
  Status Decode(std::span<const u8> frame);

  PixMapHandle Pixels() const { return HostOffscreenPixmap(world_.Get()); }

 private:
  OwnedHandle description_;
  OwnedOffscreen world_;
  Owned<ImageSequence, HostSequenceEnd> decoder_;
};

}  // namespace formats
