/*
 * Answers the size and buffer requests that raw picture decompressors share, and registers pixel
 * formats with the host. Row lengths follow from the component's subtype, not from the picture's
 * description, and a subtype without a known pixel size is refused.
 */
#include "codecs/raw/raw_component.h"

#include <limits>

#include "codecs/raw/format.h"
#include "host/image_codecs.h"
#include "host/memory.h"

namespace raw {

void RegisterPixelFormat(FourCC format, u32 flags, i16 bitsPerPixel, Fixed gammaLevel) {
  PixelFormatRegistration registration{};
  registration.size = sizeof registration;
  registration.flags = flags;
  registration.bitsPerPixel = bitsPerPixel;
  registration.gammaLevel = gammaLevel;
  HostPixelFormatRegister(format, &registration);
}

ComponentResult GetCompressedSize(BandDecompressor* decompressor, ImageDescHandle description,
                                  ParamSlot, ParamSlot, ParamSlot, u32* size) {
  const i32 pixelBytes = BytesPerPixel(decompressor->subtype);
  if (!size || pixelBytes == 0) return kBadParameter;
  const ImageFormatDesc& picture = DescriptionOf(description);
  // Worked out in 64 bits, so that a product too large for the u32 answer is noticed and refused
  // instead of wrapping round.
  const i64 bytes = i64{picture.width} * picture.height * pixelBytes;
  if (bytes < 0 || bytes > std::numeric_limits<u32>::max()) return kBadParameter;
  *size = static_cast<u32>(bytes);
  return kSuccess;
}

ComponentResult NewImageBuffer(BandDecompressor* decompressor, BandDecompressRequest* request,
                               ParamSlot, ParamSlot, ParamSlot) {
  const ImageFormatDesc& picture = DescriptionOf(request->description);
  const i64 rowBytes = i64{picture.width} * BytesPerPixel(decompressor->subtype);
  PixMap& map = request->destination;
  // A wider picture needs a buffer that the host makes itself.
  if (rowBytes < 1 || rowBytes > std::numeric_limits<decltype(map.rowBytes)>::max())
    return kBadParameter;
  void* block = HostBlockNew(static_cast<u32>(rowBytes * picture.height));
  if (!block) return kOutOfMemory;
  map.base = block;
  // Of the old value only the pixel map flag stays, while the old row length goes. The check above
  // keeps the new length within the field.
  map.rowBytes = static_cast<i16>((map.rowBytes & PixMap::kIsPixelMap) | rowBytes);
  map.reserved18 = map.flags = 0;
  map.horizontalResolution = map.verticalResolution = 0;
  return kSuccess;
}

ComponentResult ReleaseImageBuffer(BandDecompressor*, void* block) {
  HostBlockRelease(block);
  return kSuccess;
}

}  // namespace raw
