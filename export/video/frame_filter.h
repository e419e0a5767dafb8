#pragma once

#include <optional>
#include <span>

#include "export/offscreen.h"
#include "host/images.h"
#include "host/owned_handle.h"
#include "host/runtime_services.h"

namespace exporting {

// Which effect its atoms name; 0 for none, also without atoms.
FourCC EffectTypeOf(AtomContainer effect);

// Renders an effect over each frame of a track, into an offscreen.
class FrameFilter {
 public:
  // The effect's atoms stay the caller's; they get the name of their source, and are locked while
  // the filter lasts.
  Status Begin(AtomContainer effect, FourCC pixelFormat, const Rect& bounds);
  // How the frames that follow are described.
  Status SetSource(ImageDescHandle description);
  // An effect may change over a track: this frame lies at `time` of `duration`.
  Status Render(std::span<const u8> frame, i32 time, i32 duration);

  PixMapHandle Result() const { return HostOffscreenPixmap(world_.Get()); }

 private:
  OwnedOffscreen world_;
  std::optional<HandleLock> effect_;
  OwnedHandle description_;
  Owned<TimeBase, HostTimeBaseDispose> clock_;
  Owned<ImageSequence, HostSequenceEnd> sequence_;
  Owned<SequenceSource, HostSequenceDataSourceRelease> source_;
};

}  // namespace exporting
