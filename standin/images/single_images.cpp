/*
 * Sizes, compresses or draws one still image at a time, keeping no state between calls. Each
 * function opens its codec, compressor or decompressor as a local, returns an opening error before
 * any use of it, and lets it go on return.
 */
#include "standin/images/single_images.h"

#include "host/image_codec_calls.h"
#include "standin/images/frame_compressor.h"
#include "standin/images/frame_decompressor.h"
#include "standin/images/image_descriptions.h"

Status MaxCompressedSize(PixMapHandle source, const Rect* rect, i16 depth, u32 quality,
                         FourCC codecType, Component codec, u32* size) {
  if (!source) return kBadParameter;
  const CodecInstance instance('imco', codecType, codec);
  if (instance.OpenStatus()) return instance.OpenStatus();
  CodecTraits traits{};
  // Running out of memory is the one failure that ends the call here. After another, the traits go
  // on to ChooseDepth as they then stand, having started as zeroes.
  if (GetCodecTraits(codecType, instance, &traits) == kOutOfMemory) return kOutOfMemory;
  const Rect area = rect ? *rect : (*source)->bounds;
  return static_cast<Status>(CallImageCodecMaxCompressionSize(
      instance, source, &area, ChooseDepth(depth, **source, traits), quality, size));
}

Status CompressImage(PixMapHandle source, const Rect* rect, i16 depth, u32 quality,
                     FourCC codecType, Component codec, ColourTable table, u32 flags,
                     i32 bufferSize, const CodecFlushRecord* flush,
                     const CodecProgressRecord* progress, ImageDescHandle description, void* data) {
  if (!source) return kBadParameter;
  FrameCompressor compressor(codecType, codec);
  if (compressor.OpenStatus()) return compressor.OpenStatus();
  if (const Status status = compressor.Begin(
          codecType, **source, rect, {nullptr, description, quality, 0, depth, flags, table}))
    return status;
  FrameCompressor::Result result;
  // A lone image has no earlier frame to build on, so the key frame flag is added to whatever
  // flags the caller gave. A null flush record becomes an empty one.
  return compressor.Compress(**source, rect, true, flags | FrameCompressRequest::kForceKeyFrame,
                             {static_cast<u8*>(data), bufferSize,
                              flush ? *flush : CodecFlushRecord{}, ProgressOf(progress), nullptr},
                             &result);
}

Status DecompressImage(std::span<const u8> data, ImageDescHandle description,
                       const PixMap& destination, const Rect* source, const Rect& destinationRect,
                       i16 mode, const Region* clip) {
  if (!IsDescription(description)) return kBadParameter;
  // The decompressor gets a duplicate to own, so the caller keeps its own description.
  FrameDecompressor decompressor{HeapHandle(DuplicateHandle(description))};
  if (decompressor.OpenStatus()) return decompressor.OpenStatus();
  return decompressor.Decompress(data, destination, source, destinationRect, mode, clip);
}
