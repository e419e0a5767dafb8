/*
 * Connects the host's calls for image sequences to the objects that do the work. A begin call
 * makes a CompressionSequence or a DrawingSequence and hands it out as an opaque ImageSequence;
 * each later call turns that back with ObjectAs and answers kBadParameter if the kind does not
 * suit. Frames then go to CompressFrame or Draw, and the end call deletes the object.
 * ServeSequences enters all of this in the routine table, together with two switches for tests.
 */
#include "host/images.h"
#include "standin/images/effects.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/sequences.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"
#include "standin/system/fixed_point.h"
#include "standin/test_orders.h"

namespace {

// Until the end the new sequence belongs to the local owner, so every early return frees it and
// leaves the caller with null.
Status BeginCompression(ImageSequence* sequence, PixMapHandle source, PixMapHandle,
                        const Rect* rect, const Rect*, i16 depth, FourCC codecType, Component codec,
                        u32 spatialQuality, u32 temporalQuality, u32 keyFrameRate,
                        ColourTable table, u32 flags, ImageDescHandle description) {
  *sequence = nullptr;
  if (!source) return kBadParameter;
  OwnedObject<CompressionSequence> made(NewObject<CompressionSequence>(codecType, codec));
  if (!made) return kOutOfMemory;
  if (made->compressor.OpenStatus()) return made->compressor.OpenStatus();
  // Both are set before Begin, which gets a pointer to the sequence itself.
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

// Effects are looked up first, by the codec type of the description; whatever is no effect goes to
// a decompressor. On failure the sequence may hold an object that did not open, and the caller has
// to drop it.
Status NewDrawingSequence(ImageDescHandle description, const DecodingWishes& wishes,
                          OwnedObject<DrawingSequence>& sequence) {
  if (const Effect* effect = FindEffect(DescriptionOf(description).codecType)) {
    // An effect has no coded picture to take a size from, so the description has to give one.
    if (IsEmpty(BoundsOf(description))) return kBadParameter;
    sequence.reset(NewObject<EffectSequence>(*effect, BoundsOf(description)));
    return sequence ? kSuccess : kOutOfMemory;
  }
  // The plain pointer is kept because the owner knows only the base type, which has no
  // decompressor to ask for its status.
  auto* decompression = NewObject<DecompressionSequence>(description, wishes);
  sequence.reset(decompression);
  return decompression ? decompression->decompressor.OpenStatus() : kOutOfMemory;
}

// A null port is accepted here, which is enough for comparing descriptions; DecompressData refuses
// to draw until there is one.
Status BeginDecompression(ImageSequence* sequence, ImageDescHandle description, Port port, Device,
                          const Rect* source, const Matrix* matrix, i16 mode, RegionHandle, u16,
                          u32 accuracy, Component codec) {
  *sequence = nullptr;
  if (!IsDescription(description)) return kBadParameter;
  OwnedObject<DrawingSequence> made;
  if (const Status status = NewDrawingSequence(description, {codec, accuracy}, made)) return status;
  made->port = port;
  made->sourceRect = source ? *source : BoundsOf(description);
  // The destination is the source rectangle moved by the matrix: 320 by 240 with a matrix that
  // doubles becomes 640 by 480, and without a matrix it stays 320 by 240.
  made->destinationRect = made->sourceRect;
  if (matrix) MapRectByMatrix(matrix, &made->destinationRect);
  made->mode = mode;
  *sequence = made.release();
  return kSuccess;
}

Status DecompressData(ImageSequence sequence, const void* data, u32 size, u16, u16* outFlags,
                      const CodecCompletionRecord* completion, const FrameTimeRecord* time) {
  auto* drawing = ObjectAs<DrawingSequence>(sequence);
  // No data is fine as long as the size is 0 too; what an empty frame means is left to Draw.
  if (!drawing || !drawing->port || (!data && size > 0)) return kBadParameter;
  if (const Status status = drawing->Draw({static_cast<const u8*>(data), size}, time))
    return status;
  if (outFlags) *outFlags = 0;
  // Drawing is over by now, so the procedure runs before this call returns. After a failed Draw it
  // is not called, and the client has the status alone.
  if (completion && completion->proc)
    completion->proc(kSuccess, CodecCompletionRecord::kAllDone, completion->refCon);
  return kSuccess;
}

Status SetFlags(ImageSequence sequence, u32 flags, u32 mask) {
  auto* decompression = ObjectAs<DecompressionSequence>(sequence);
  if (!decompression) return kBadParameter;
  // Only bits in the mask count: flags of 0 with a mask of 0x40 leave deinterlacing as it was,
  // while flags of 0 with the deinterlacing bit in the mask turn it off.
  if (mask & kSequenceDeinterlaces)
    decompression->decompressor.SetDeinterlace(flags & kSequenceDeinterlaces);
  return kSuccess;
}

Status CompareDescription(ImageSequence sequence, ImageDescHandle description, Bool8* same) {
  auto* decompression = ObjectAs<DecompressionSequence>(sequence);
  if (!decompression || !IsDescription(description)) return kBadParameter;
  *same = decompression->decompressor.TreatsAlike(description);
  return kSuccess;
}

}  // namespace

void ServeSequences(RoutineTable& host) {
  host.Serve(HostSequenceCompressBegin, BeginCompression);
  host.Serve(HostSequenceCompressFrame, CompressFrame);
  host.Serve(HostSequenceSetDataRate,
             [](ImageSequence sequence, const DataRateParams* params) -> Status {
               auto* compression = ObjectAs<CompressionSequence>(sequence);
               if (!compression) return kBadParameter;
               // Copied, so the caller's record may go away; it holds from the next frame on, and
               // a dataRate of 0 means no limit.
               compression->dataRate = *params;
               return kSuccess;
             });
  host.Serve(HostSequenceSetProgress,
             [](ImageSequence sequence, const CodecProgressRecord* progress) -> Status {
               auto* compression = ObjectAs<CompressionSequence>(sequence);
               if (!compression) return kBadParameter;
               compression->progress = ProgressOf(progress);
               return kSuccess;
             });
  // Gives a client the completion of a frame that was left pending; other kinds of sequence have
  // nothing to do and succeed.
  host.Serve(HostSequenceTask, [](ImageSequence sequence) {
    if (auto* compression = ObjectAs<CompressionSequence>(sequence))
      compression->CompletePendingFrame();
    return kSuccess;
  });
  // The pending completion is kept inside the sequence, so it has to be delivered before the
  // object is deleted.
  host.Serve(HostSequenceEnd, [](ImageSequence sequence) {
    if (auto* compression = ObjectAs<CompressionSequence>(sequence))
      compression->CompletePendingFrame();
    DeleteObject(sequence);
    return kSuccess;
  });

  host.Serve(HostSequenceDecompressBegin, BeginDecompression);
  // The first frame's data and size are ignored, as nothing is decoded before the first draw.
  host.Serve(HostSequenceDecompressBeginWithData,
             [](ImageSequence* sequence, ImageDescHandle description, const void*, u32, Port port,
                Device device, const Rect* source, const Matrix* matrix, i16 mode,
                RegionHandle mask, u16 flags, u32 accuracy, Component codec) {
               return BeginDecompression(sequence, description, port, device, source, matrix, mode,
                                         mask, flags, accuracy, codec);
             });
  host.Serve(HostSequenceDecompressData, DecompressData);
  // The older form of the call has no frame time, so Draw gets null for it.
  host.Serve(HostSequenceDecompressFrame,
             [](ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                const CodecCompletionRecord* completion) {
               return DecompressData(sequence, data, size, inFlags, outFlags, completion, nullptr);
             });
  host.Serve(HostSequenceSetFlags, SetFlags);
  host.Serve(HostSequenceIsDescriptionEquivalent, CompareDescription);

  host.Serve(StandInCompleteFramesLater, [](Bool8 on) { CompleteFramesLater(on != 0); });
  host.Serve(StandInLoadDataInPieces, [](Bool8 on) { LoadDataInPieces(on != 0); });
}
