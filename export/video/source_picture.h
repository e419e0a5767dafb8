#pragma once

#include "export/offscreen.h"
#include "export/video/video_settings.h"
#include "host/images.h"

namespace exporting {

// Frames of one description as pixels of the output's size, for a compressor: uncompressed ones of
// that size where they lie, all others through a decompression sequence.
class SourcePicture {
 public:
  Status Begin(const VideoSettings& video, ImageDescHandle description, std::span<const u8> first);
  Status Show(std::span<const u8> frame);
  // What was shown last, from bytes that may have moved.
  Status ShowAgain(std::span<const u8> frame) { return decoder_ ? kSuccess : Show(frame); }

  PixMapHandle Pixels() const { return HostOffscreenPixmap(world_.Get()); }

 private:
  Status BeginInPlace(ImageDescHandle description, const Rect& bounds, std::span<const u8> first);
  Status BeginDecoding(const VideoSettings& video, ImageDescHandle description,
                       std::span<const u8> first);

  OwnedOffscreen world_;
  Owned<ImageSequence, HostSequenceEnd> decoder_;
};

}  // namespace exporting
