#include <algorithm>

#include "host/images.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/sequences.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"
#include "standin/system/fixed_point.h"
#include "standin/test_orders.h"

namespace {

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

Status CompressFrame(ImageSequence sequence, PixMapHandle source, const Rect* rect, u32 flags,
                     void* data, u32* size, u8* similarity,
                     const CodecCompletionRecord* completion) {
  auto* compression = ObjectAs<CompressionSequence>(sequence);
  if (!compression || !source) return kBadParameter;
  return compression->CompressFrame(**source, rect, flags, data, size, similarity, completion);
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
  if (matrix) MapRectByMatrix(matrix, &made->destinationRect);
  made->mode = mode;
  *sequence = made.release();
  return kSuccess;
}

Status DecompressFrame(ImageSequence sequence, const void* data, u32 size, u16, u16* outFlags,
                       const CodecCompletionRecord* completion) {
  auto* decompression = ObjectAs<DecompressionSequence>(sequence);
  if (!decompression) return kBadParameter;
  return decompression->DecompressFrame(data, size, outFlags, completion);
}

}  // namespace

void ServeSequences(RoutineTable& host) {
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
      compression->CompletePendingFrame();
    return kSuccess;
  });
  host.Serve(HostSequenceEnd, [](ImageSequence sequence) {
    if (auto* compression = ObjectAs<CompressionSequence>(sequence))
      compression->CompletePendingFrame();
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

  host.Serve(StandInCompleteFramesLater, [](Bool8 on) { CompleteFramesLater(on != 0); });
  host.Serve(StandInLoadDataInPieces, [](Bool8 on) { LoadDataInPieces(on != 0); });
}
