#pragma once

#include "export/movie/exporter.h"

namespace exporting {

// Lets the user choose the size of the frames and how the source is scaled to it; `ofEncoder` is
// the compressor's own frame, or zeros. Only OK changes the geometry.
Status RunSizeDialog(Instance exporter, stdvideo::Size source,
                     const VideoGeometry::Frame& ofEncoder, VideoGeometry& geometry);

}  // namespace exporting
