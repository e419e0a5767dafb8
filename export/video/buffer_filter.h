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
  Status Begin(const VideoSettings& video, const Rect& bounds);
  Status Render(PixelBuffer source, i32 time, i32 duration, OwnedPixelBuffer& result);

 private:
  Status CopyResultTo(PixelBuffer buffer) const;

  OwnedHandle sourceDescription_;
  FrameFilter filter_;
  Owned<PixelBufferPool, HostPixelBufferPoolRelease> pool_;
};

}  // namespace exporting
