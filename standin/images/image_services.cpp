/*
 * Connects the host's image calls to the routines that carry them out. ServeImages enters them in
 * the routine table, some directly and some through small adapters that look up components or open
 * a codec first. Decompression can take two ways: the image is either taken into a recording or
 * drawn into the open part of the destination.
 */
#include "host/image_codec_calls.h"
#include "host/images.h"
#include "standin/components/libraries.h"
#include "standin/drawing/picture_recording.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/drawing/ports.h"
#include "standin/images/codecs.h"
#include "standin/images/frame_decompressor.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/single_images.h"
#include "standin/routine_table.h"

namespace {

Status DecompressOrRecord(const void* data, ImageDescHandle description, PixMapHandle destination,
                          const Rect* source, const Rect* destinationRect, i16 mode,
                          RegionHandle mask) {
  if (!IsDescription(description) || !destination) return kBadParameter;
  const ImageFormatDesc desc = DescriptionOf(description);
  // A negative size would turn into a huge length for the span.
  if (desc.dataSize < 0) return kBadParameter;
  const std::span<const u8> bytes(static_cast<const u8*>(data), desc.dataSize);
  const Rect all = RectOfSize(desc.width, desc.height);
  // Once the image is recorded, nothing is drawn. A missing destination rectangle means the
  // picture's own size here, but the whole destination map in the drawing below.
  if (RecordCompressedImage(bytes, description, source ? *source : all,
                            destinationRect ? *destinationRect : all, mode))
    return kSuccess;
  const Region open = OpenPartOf(**destination, mask);
  return DecompressImage(bytes, description, **destination, source,
                         destinationRect ? *destinationRect : (*destination)->bounds, mode, &open);
}

// Few colours are best reached in one step, by the decompressor or with dithering; every compressor
// takes all others from 32 bits.
Status Preflight(ImageDescHandle description, Component, FourCC, i32, i32, i32 depth, u32, u32,
                 u32* pixelFormat, u32* accuracy, u32* flags) {
  if (!IsDescription(description)) return kBadParameter;
  if (!FirstComponent('imdc', DescriptionOf(description).codecType)) return kCodecCannotDo;
  const FourCC own = FormatOfDepth(depth);
  // A format for which BitsPerPixel gives 0 is not taken for one with few colours. With 8 bits per
  // pixel the depth asked for is answered, with 16 it is 32.
  const bool hasFewColours = BitsPerPixel(own) != 0 && BitsPerPixel(own) <= 8;
  if (pixelFormat) *pixelFormat = hasFewColours ? depth : 32;
  if (accuracy) *accuracy = kHighAccuracy;
  if (flags) *flags = 0;
  return kSuccess;
}

}  // namespace

void ServeImages(RoutineTable& host) {
  host.Serve(HostPixelFormatInfo, DescribePixelFormat);

  host.Serve(HostFindCodec,
             [](FourCC codecType, u32, Component* compressor, Component* decompressor) -> Status {
               if (compressor) *compressor = FirstComponent('imco', codecType);
               if (decompressor) *decompressor = FirstComponent('imdc', codecType);
               // Only what was asked for has to exist: with a null compressor, a decompressor
               // alone is enough. When one of two is missing, the other is still stored.
               const bool found = (!compressor || *compressor) && (!decompressor || *decompressor);
               return found ? kSuccess : kCodecCannotDo;
             });
  host.Serve(HostCodecGetTraits, [](CodecTraits* traits, FourCC codecType, Component codec) {
    return GetCodecTraits(codecType, codec, traits);
  });
  host.Serve(HostCodecChooseSettings,
             [](PixMapHandle source, const Rect* rect, i16 depth, FourCC codecType, Component codec,
                u32* spatialQuality, u32* temporalQuality, u32* time) -> Status {
               // Lives until the routine returns, so the codec can be used throughout the call. A
               // failed opening is answered with its own status.
               const CodecInstance instance('imco', codecType, codec);
               if (instance.OpenStatus()) return instance.OpenStatus();
               return static_cast<Status>(CallImageCodecCompressionTime(
                   instance, source, rect, depth, spatialQuality, temporalQuality, time));
             });
  host.Serve(HostCodecPreflight, Preflight);
  host.Serve(HostPixmapGamma, [](const PixMap* map) { return GammaOf(*map); });

  host.Serve(HostImageMaxCompressionSize, MaxCompressedSize);
  host.Serve(HostImageCompress, CompressImage);
  host.Serve(HostImageDecompress, DecompressOrRecord);
}
