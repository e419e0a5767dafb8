#pragma once

#include "export/video/frame_filter.h"
#include "export/video/video_settings.h"
#include "host/pixel_buffers.h"

namespace exporting {

using OwnedPixelBuffer = Owned<PixelBuffer, HostPixelBufferRelease>;

// The track's filter between pixel buffers of 32 bits. Each result is a buffer of its own, since a
// session may keep several.
class BufferFilter {
 public:
  // The buffers that will come have that description. Its aperture and shape of pixels are also
  // those of the results.
  Status Begin(const VideoSettings& video, ImageDescHandle source);
  Status Render(PixelBuffer source, i32 time, i32 duration, OwnedPixelBuffer& result);

  // In which size frames go through the filter.
  static Rect Bounds(const VideoSettings& video, ImageDescHandle source);

 private:
  FrameFilter filter_;
  OwnedHandle sourceDescription_, resultDescription_;
};

}  // namespace exporting
