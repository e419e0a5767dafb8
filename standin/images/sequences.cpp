#include <variant>

#include "host/arithmetic.h"
#include "host/image_codec_calls.h"
#include "host/images.h"
#include "standin/areas.h"
#include "standin/drawing/ports.h"
#include "standin/images/decompress_image.h"
#include "standin/images/frame_compressor.h"
#include "standin/images/frame_decompressor.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/pictures.h"
#include "standin/memory/heap.h"
#include "standin/memory/objects.h"
#include "standin/test_orders.h"

// Single images and sequences of them.

struct ImageSequenceRecord {
  using ObjectKind = ImageSequenceRecord;
  virtual ~ImageSequenceRecord() = default;
};

namespace {

// The description stays the caller's, who sees the size of the last frame in it.
struct CompressionSequence : ImageSequenceRecord {
  CompressionSequence(FourCC codecType, Component codec) : compressor(codecType, codec) {}

  FrameCompressor compressor;
  u32 temporalQuality = 0, keyFrameRate = 0, framesSinceKey = 0;
  bool started = false;
  DataRateParams dataRate{};
  CodecProgressRecord progress{};
  CodecCompletionRecord pendingCompletion{};
};

bool completeLater = false;

struct DecompressionSequence : ImageSequenceRecord {
  DecompressionSequence(ImageDescHandle copy, Component codec, u32 accuracy)
      : description(copy), decompressor(copy, codec, accuracy) {}
  ~DecompressionSequence() override { heap.ReleaseHandle(description); }

  ImageDescHandle description;
  FrameDecompressor decompressor;
  Port port = nullptr;
  Rect sourceRect{}, destinationRect{};
  i16 mode = 0;
};

Status BeginCompression(ImageSequence* sequence, PixMapHandle source, PixMapHandle,
                        const Rect* rect, const Rect*, i16 depth, FourCC codecType, Component codec,
                        u32 spatialQuality, u32 temporalQuality, u32 keyFrameRate,
                        ColourTable table, u32 flags, ImageDescHandle description) {
  *sequence = nullptr;
  if (!source) return kBadParameter;
  OwnedObject<CompressionSequence> made(NewObject<CompressionSequence>(codecType, codec));
  if (!made) return kOutOfMemory;
  if (made->compressor.OpenStatus()) return made->compressor.OpenStatus();
  made->temporalQuality = temporalQuality;
  made->keyFrameRate = keyFrameRate;
  if (const Status status = made->compressor.Begin(
          codecType, **source, rect,
          {made.get(), description, spatialQuality, temporalQuality, depth, flags, table}))
    return status;
  *sequence = made.release();
  return kSuccess;
}

void CompletePendingFrame(CompressionSequence* sequence) {
  const CodecCompletionRecord completion = std::exchange(sequence->pendingCompletion, {});
  if (!completion.proc) return;
  if (completeLater) {
    completion.proc(kSuccess, CodecCompletionRecord::kSourceDone, completion.refCon);
    completion.proc(kSuccess, CodecCompletionRecord::kDestinationDone, completion.refCon);
  } else {
    completion.proc(kSuccess, CodecCompletionRecord::kAllDone, completion.refCon);
  }
}

Status CompressFrame(ImageSequence sequence, PixMapHandle source, const Rect* rect, u32 flags,
                     void* data, u32* size, u8* similarity,
                     const CodecCompletionRecord* completion) {
  auto* compression = ObjectAs<CompressionSequence>(sequence);
  if (!compression || !source) return kBadParameter;
  CompletePendingFrame(compression);
  const bool keyFrame = !compression->started || compression->temporalQuality == 0 ||
                        (flags & FrameCompressRequest::kForceKeyFrame) ||
                        (compression->keyFrameRate > 0 &&
                         compression->framesSinceKey + 1 >= compression->keyFrameRate);

  FrameCompressor::Result result{};
  if (const Status status = compression->compressor.Compress(
          **source, rect, keyFrame, flags,
          {static_cast<u8*>(data),
           0,
           {},
           compression->progress,
           compression->dataRate.dataRate != 0 ? &compression->dataRate : nullptr},
          &result))
    return status;
  compression->started = true;
  compression->framesSinceKey = keyFrame ? 0 : compression->framesSinceKey + 1;
  if (size) *size = result.size;
  if (similarity) *similarity = result.similarity;
  if (completion && completion->proc) {
    compression->pendingCompletion = *completion;
    if (!completeLater) CompletePendingFrame(compression);
  }
  return kSuccess;
}

Status BeginDecompression(ImageSequence* sequence, ImageDescHandle description, Port port, Device,
                          const Rect* source, const Matrix* matrix, i16 mode, RegionHandle, u16,
                          u32 accuracy, Component codec) {
  *sequence = nullptr;
  if (!IsDescription(description)) return kBadParameter;
  const ImageDescHandle copy = heap.NewHandle(heap.HandleSize(description), false);
  if (!copy) return kOutOfMemory;
  std::ranges::copy(heap.Contents(description), heap.Contents(copy).begin());

  OwnedObject<DecompressionSequence> made(NewObject<DecompressionSequence>(copy, codec, accuracy));
  if (!made) {
    heap.ReleaseHandle(copy);
    return kOutOfMemory;
  }
  if (made->decompressor.OpenStatus()) return made->decompressor.OpenStatus();
  const ImageFormatDesc& desc = DescriptionOf(copy);
  made->port = port;
  made->sourceRect = source ? *source : RectOfSize(desc.width, desc.height);
  made->destinationRect = made->sourceRect;
  if (matrix) HostMatrixMapRect(matrix, &made->destinationRect, 0);
  made->mode = mode;
  *sequence = made.release();
  return kSuccess;
}

Status DecompressFrame(ImageSequence sequence, const void* data, u32 size, u16, u16* outFlags,
                       const CodecCompletionRecord* completion) {
  auto* decompression = ObjectAs<DecompressionSequence>(sequence);
  if (!decompression || !decompression->port) return kBadParameter;
  if (const Status status = decompression->decompressor.Decompress(
          {static_cast<const u8*>(data), size}, MapOf(decompression->port),
          &decompression->sourceRect, decompression->destinationRect, decompression->mode, nullptr))
    return status;
  if (outFlags) *outFlags = 0;
  if (completion && completion->proc)
    completion->proc(kSuccess, CodecCompletionRecord::kAllDone, completion->refCon);
  return kSuccess;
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
  return compressor.Compress(**source, rect, true, flags,
                             {static_cast<u8*>(data), bufferSize,
                              flush ? *flush : CodecFlushRecord{}, ProgressOf(progress), nullptr},
                             &result);
}

}  // namespace

Status DecompressImage(std::span<const u8> data, ImageDescHandle description,
                       const PixMap& destination, const Rect* source, const Rect& destinationRect,
                       i16 mode, const Rect* clip) {
  if (!IsDescription(description)) return kBadParameter;
  FrameDecompressor decompressor(description, 0);
  if (decompressor.OpenStatus()) return decompressor.OpenStatus();
  return decompressor.Decompress(data, destination, source, destinationRect, mode, clip);
}

void ServeImages(RoutineTable& host) {
  host.Serve(HostImageMaxCompressionSize,
             [](PixMapHandle source, const Rect* rect, i16 depth, u32 quality, FourCC codecType,
                Component codec, u32* size) -> Status {
               if (!source) return kBadParameter;
               const CodecInstance instance('imco', codecType, codec);
               if (instance.OpenStatus()) return instance.OpenStatus();
               CodecTraits traits{};
               if (GetCodecTraits(codecType, instance, &traits) == kOutOfMemory)
                 return kOutOfMemory;
               const Rect area = rect ? *rect : (*source)->bounds;
               return static_cast<Status>(CallImageCodecMaxCompressionSize(
                   instance, source, &area, ChooseDepth(depth, **source, traits), quality, size));
             });
  host.Serve(HostImageCompress, CompressImage);
  host.Serve(HostImageDecompress,
             [](const void* data, ImageDescHandle description, PixMapHandle destination,
                const Rect* source, const Rect* destinationRect, i16 mode, RegionHandle) -> Status {
               if (!IsDescription(description) || !destination) return kBadParameter;
               const i32 size = DescriptionOf(description).dataSize;
               if (size < 0) return kBadParameter;
               const std::span<const u8> bytes(static_cast<const u8*>(data), size);
               if (RecordCompressedImage(bytes, description, source, destinationRect, mode))
                 return kSuccess;
               return DecompressImage(bytes, description, **destination, source,
                                      destinationRect ? *destinationRect : (*destination)->bounds,
                                      mode, nullptr);
             });

  host.Serve(HostSequenceCompressBegin, BeginCompression);
  host.Serve(HostSequenceCompressFrame, CompressFrame);
  host.Serve(HostSequenceSetDataRate,
             [](ImageSequence sequence, const DataRateParams* params) -> Status {
               auto* compression = ObjectAs<CompressionSequence>(sequence);
               if (!compression) return kBadParameter;
               compression->dataRate = *params;
               return kSuccess;
             });
  host.Serve(HostSequenceCompressSetParam,
             [](ImageSequence sequence, const CodecProgressRecord* progress) -> Status {
               auto* compression = ObjectAs<CompressionSequence>(sequence);
               if (!compression) return kBadParameter;
               compression->progress = ProgressOf(progress);
               return kSuccess;
             });
  host.Serve(HostSequenceTask, [](ImageSequence sequence) {
    if (auto* compression = ObjectAs<CompressionSequence>(sequence))
      CompletePendingFrame(compression);
    return kSuccess;
  });
  host.Serve(HostSequenceEnd, [](ImageSequence sequence) {
    if (auto* compression = ObjectAs<CompressionSequence>(sequence))
      CompletePendingFrame(compression);
    DeleteObject(sequence);
    return kSuccess;
  });

  host.Serve(HostSequenceDecompressBegin, BeginDecompression);
  host.Serve(HostSequenceDecompressBeginWithData,
             [](ImageSequence* sequence, ImageDescHandle description, const void*, u32, Port port,
                Device device, const Rect* source, const Matrix* matrix, i16 mode,
                RegionHandle mask, u16 flags, u32 accuracy, Component codec) {
               return BeginDecompression(sequence, description, port, device, source, matrix, mode,
                                         mask, flags, accuracy, codec);
             });
  host.Serve(HostSequenceDecompressFrame, DecompressFrame);
  host.Serve(HostSequenceDecompressData,
             [](ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                const CodecCompletionRecord* completion, const FrameTimeRecord*) {
               return DecompressFrame(sequence, data, size, inFlags, outFlags, completion);
             });

  host.Serve(StandInCompleteFramesLater, [](Bool8 on) { completeLater = on != 0; });
  host.Serve(StandInLoadDataInPieces, [](Bool8 on) { LoadDataInPieces(on != 0); });
}
