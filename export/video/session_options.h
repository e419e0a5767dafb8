#pragma once

#include "export/video/video_settings.h"
#include "host/files.h"
#include "host/owned_keelwork.h"
#include "host/sessions.h"

// What the host's sessions are told of a track's settings.
namespace exporting {

using OwnedCompressionOptions = Owned<CompressionOptions, HostCompressionOptionsRelease>;
using OwnedDecompressionOptions = Owned<DecompressionOptions, HostDecompressionOptionsRelease>;

// Folder may be null.
Status NewCompressionOptions(const VideoSettings& video, const TmpdRecord* folder,
                             OwnedCompressionOptions& options);

Status NewDecompressionOptions(const VideoSettings& video, const ImageFormatDesc& source,
                               OwnedDecompressionOptions& options);

// The shape in which the movie shows a frame, divided by the shape that its description gives it;
// 0 when one of them is not known.
Fixed ApertureScale(const VideoSettings& video, ImageDescHandle description);

// How the session's pixel buffers are described: as the source, but without the clean aperture
// where the movie does not show that alone, and without the shape of the pixels where ApertureScale
// (given; not 0) holds it already.
Status DescribeBuffers(const VideoSettings& video, ImageDescHandle source, Fixed apertureScale,
                       OwnedHandle& description);

// Attributes of pixel buffers, which the caller may change: of 32 bits in that size, or as a
// session wants its source frames.
Status NewBufferAttributes(const Rect& bounds, OwnedKW<KWDictionary>& attributes);
Status CopyBufferAttributes(CompressionSession session, OwnedKW<KWDictionary>& attributes);

// Lets buffers have the size of their pictures.
void LeaveSizeOpen(KWDictionary attributes);

// Makes such attributes those for decoded frames.
Status AdaptForDecoding(KWDictionary attributes, bool keepsOwnSize);

}  // namespace exporting
