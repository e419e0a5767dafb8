/*
 * Finds the pixel format of frames that are plain rows of pixels and lays a pixel store over their
 * bytes. The sizes are checked before the store is made, and pixels stays empty on failure.
 */
#include "standin/images/uncompressed_frames.h"

#include "standin/drawing/pixel_rows.h"
#include "standin/images/image_descriptions.h"

FourCC PixelFormatOf(ImageDescHandle description) {
  const ImageFormatDesc& desc = DescriptionOf(description);
  const FourCC format = desc.codecType == 'raw ' ? FormatOfDepth(desc.depth) : desc.codecType;
  return BitsPerPixel(format) != 0 ? format : 0;
}

Status MapFrame(ImageDescHandle description, std::span<const u8> frame,
                std::optional<PixelStore>& pixels) {
  pixels.reset();
  const FourCC format = PixelFormatOf(description);
  if (format == 0) return kCodecCannotDo;
  const i32 width = DescriptionOf(description).width, height = DescriptionOf(description).height;
  if (width <= 0 || height <= 0) return kBadParameter;

  // The bytes there are for each row, rounded down: 1000 bytes in 3 rows leave room for 333.
  const u32 room = Saturate<i32>(frame.size()) / height;
  u32 rowBytes = room;
  GetDescriptionProperty(description, 'idsc', 'rowb', sizeof rowBytes, &rowBytes, nullptr);
  // With the upper bound, height rows of rowBytes each cannot reach past the frame's end.
  if (rowBytes < RowLength(format, width) || rowBytes > room) return kDamagedData;

  ColourTable colours = nullptr;
  if (IsIndexed(format))
    if (const Status status = GetDescriptionColours(description, &colours)) return status;
  pixels = PixelStore::Over(frame.data(), static_cast<i32>(rowBytes), format, width, height);
  pixels->KeepColours(HeapHandle(colours));
  return kSuccess;
}
