#include "standin/images/sequences.h"

#include <utility>

#include "standin/drawing/ports.h"

namespace {

bool completeLater = false;

}  // namespace

void CompleteFramesLater(bool on) { completeLater = on; }

Status CompressionSequence::CompressFrame(const PixMap& source, const Rect* rect, u32 flags,
                                          void* data, u32* size, u8* similarity,
                                          const CodecCompletionRecord* completion) {
  CompletePendingFrame();
  const bool keyFrame = !started || temporalQuality == 0 ||
                        (flags & FrameCompressRequest::kForceKeyFrame) ||
                        (keyFrameRate > 0 && framesSinceKey + 1 >= keyFrameRate);

  FrameCompressor::Result result{};
  if (const Status status = compressor.Compress(
          source, rect, keyFrame, flags,
          {static_cast<u8*>(data), 0, {}, progress, dataRate.dataRate != 0 ? &dataRate : nullptr},
          &result))
    return status;
  started = true;
  framesSinceKey = keyFrame ? 0 : framesSinceKey + 1;
  if (size) *size = result.size;
  if (similarity) *similarity = result.similarity;
  if (completion && completion->proc) {
    pendingCompletion = *completion;
    if (!completeLater) CompletePendingFrame();
  }
  return kSuccess;
}

void CompressionSequence::CompletePendingFrame() {
  const CodecCompletionRecord completion = std::exchange(pendingCompletion, {});
  if (!completion.proc) return;
  if (completeLater) {
    completion.proc(kSuccess, CodecCompletionRecord::kSourceDone, completion.refCon);
    completion.proc(kSuccess, CodecCompletionRecord::kDestinationDone, completion.refCon);
  } else {
    completion.proc(kSuccess, CodecCompletionRecord::kAllDone, completion.refCon);
  }
}

Status DecompressionSequence::DecompressFrame(const void* data, u32 size, u16* outFlags,
                                              const CodecCompletionRecord* completion) {
  if (!port) return kBadParameter;
  if (const Status status =
          decompressor.Decompress({static_cast<const u8*>(data), size}, MapOf(port), &sourceRect,
                                  destinationRect, mode, nullptr))
    return status;
  if (outFlags) *outFlags = 0;
  if (completion && completion->proc)
    completion->proc(kSuccess, CodecCompletionRecord::kAllDone, completion->refCon);
  return kSuccess;
}
