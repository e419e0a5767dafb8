/*
 * Supplies a compressor with source frames as pixels in the output's size. Begin chooses one of
 * two ways: an offscreen laid directly over the frame's bytes, or a decompression sequence that
 * scales into an offscreen of its own. Whether decoder_ is set records that choice, and Show
 * follows it for each frame. In the first way nothing is copied, so a frame's bytes must stay in
 * place for as long as its pixels are read.
 */
#include "export/video/source_picture.h"

#include "export/video/picture_formats.h"
#include "host/arithmetic.h"
#include "host/drawing.h"

namespace exporting {

Status SourcePicture::Begin(const VideoSettings& video, ImageDescHandle description,
                            std::span<const u8> first) {
  const ImageFormatDesc source = DescriptionOf(description);
  const Rect bounds = video.FrameRect();
  // A height of 0 would later be a divisor when the row length is worked out.
  if (source.width <= 0 || source.height <= 0) return kBadSampleDescription;
  if (source.width == bounds.right && source.height == bounds.bottom &&
      IsUncompressed(source.codecType))
    return BeginInPlace(description, bounds, first);
  return BeginDecoding(video, description, first);
}

Status SourcePicture::BeginInPlace(ImageDescHandle description, const Rect& bounds,
                                   std::span<const u8> first) {
  constexpr u32 kPixelsAreReplaced = 0x2000;
  const ImageFormatDesc source = DescriptionOf(description);
  // For other codec types the type itself names the pixel format. For 'raw ' the depth does: 24
  // gives format 24, and a missing depth counts as 32.
  const FourCC format = source.codecType != 'raw ' ? source.codecType
                        : source.depth != 0        ? static_cast<FourCC>(source.depth)
                                                   : 32;
  Owned<ColourTable, HostColourTableRelease> colours;
  // Only lack of memory matters here; if the call fails otherwise, the offscreen is made with
  // whatever colours holds.
  if (HostImageDescGetColourTable(description, colours.Out()) == kOutOfMemory) return kOutOfMemory;
  if (const Status status = HostOffscreenNewFromPixels(
          world_.Out(), format, &bounds, colours.Get(), nullptr, kPixelsAreReplaced,
          const_cast<u8*>(first.data()), static_cast<i32>(first.size() / source.height)))
    return status;
  // Checks the first frame's length as for any later one, so a short frame already fails in Begin.
  return Show(first);
}

Status SourcePicture::BeginDecoding(const VideoSettings& video, ImageDescHandle description,
                                    std::span<const u8> first) {
  constexpr u32 kPreflightWantsFlag = 1, kFlagOfPreflight = 0x40;
  const ImageFormatDesc source = DescriptionOf(description);
  const Rect whole{0, 0, source.height, source.width}, bounds = video.FrameRect();
  // The depth set for the output goes first, then the source's, then 24.
  const i16 depth = video.spatial.depth != 0 ? video.spatial.depth
                    : source.depth != 0      ? source.depth
                                             : i16{24};
  u32 format = static_cast<u32>(depth), accuracy = kHighAccuracy, advice = 0;
  // The preflight may replace the proposed format and accuracy. Failures other than lack of memory
  // are passed over, and the values are used as they then stand.
  if (HostCodecPreflight(description, video.spatial.codec, video.spatial.codecType, bounds.right,
                         bounds.bottom, depth, 0, 0, &format, &accuracy, &advice) == kOutOfMemory)
    return kOutOfMemory;
  if (const Status status = NewErasedOffscreen(format, bounds, world_)) return status;

  Matrix scaling{};
  // Maps the whole source onto the output, each axis by itself: 720 by 480 into 360 by 480 halves
  // only the width.
  HostMatrixFromRects(&scaling, &whole, &bounds);
  if (const Status status = HostSequenceDecompressBeginWithData(
          decoder_.Out(), description, first.data(), static_cast<u32>(first.size()), world_.Get(),
          nullptr, nullptr, &scaling, kDitherMode, nullptr, 0, accuracy, 0))
    return status;
  const u32 flags = (advice & kPreflightWantsFlag ? kFlagOfPreflight : 0) |
                    (video.deinterlace ? u32{kSequenceDeinterlaces} : 0);
  // The flags are passed as both value and mask, so the sequence's other flags stay as they are.
  return flags ? HostSequenceSetFlags(decoder_.Get(), flags, flags) : kSuccess;
}

Status SourcePicture::Show(std::span<const u8> frame) {
  if (decoder_)
    return HostSequenceDecompressFrame(decoder_.Get(), frame.data(), static_cast<u32>(frame.size()),
                                       0, nullptr, nullptr);

  // In a pixmap of this version base is a handle, so the frame's address goes into the pointer
  // behind it; otherwise base itself is replaced.
  constexpr i16 kBaseIsHandle = 2;
  PixMap& map = **Pixels();
  // The row length follows from the frame's size, so padded rows work. At 640 by 480 in 32 bits,
  // 1228800 bytes give 2560 a row, just the minimum; one byte less gives 2559 and counts as
  // damaged.
  const i64 rowBytes = std::ssize(frame) / map.bounds.bottom;
  if (rowBytes < (i64{map.bounds.right} * map.pixelSize + 7) / 8) return kDamagedData;
  (map.version == kBaseIsHandle ? *static_cast<Handle>(map.base) : map.base) =
      const_cast<u8*>(frame.data());
  return HostPixmapSetRowBytes(Pixels(), static_cast<i32>(rowBytes));
}

}  // namespace exporting
