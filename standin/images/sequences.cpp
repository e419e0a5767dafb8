/*
 * Decides for each frame of a compression sequence whether it must be a key frame, and when the
 * client's completion procedure hears of it. CompressFrame first settles the frame before, then
 * compresses and either completes at once or leaves the completion pending. A switch shared by all
 * sequences chooses between the two.
 */
#include "standin/images/sequences.h"

#include <utility>

#include "standin/drawing/ports.h"

namespace {

bool completeLater = false;

}  // namespace

void CompleteFramesLater(bool on) { completeLater = on; }

Status CompressionSequence::Compress(const PixMap& source, const Rect* rect, u32 flags, void* data,
                                     i32 bufferSize, FrameCompressor::Result& result) {
  // The first frame has nothing to differ from, so it is forced, and stays forced until one
  // succeeds.
  if (!started || temporalQuality == 0) flags |= FrameCompressRequest::kForceKeyFrame;
  // With a rate of 3 the count before each frame runs 0, 1, 2, and at 2 + 1 >= 3 the next key
  // frame is due: K, P, P, K. A rate of 0 sets no limit.
  const bool keyFrame = (flags & FrameCompressRequest::kForceKeyFrame) ||
                        (keyFrameRate > 0 && framesSinceKey + 1 >= keyFrameRate);
  const FrameCompressor::Output output{static_cast<u8*>(data),
                                       bufferSize,
                                       {},
                                       progress,
                                       dataRate.dataRate != 0 ? &dataRate : nullptr};
  if (const Status status = compressor.Compress(source, rect, keyFrame, flags, output, &result))
    return status;
  // Reached only on success, so a refused frame does not move the count.
  started = true;
  framesSinceKey = keyFrame ? 0 : framesSinceKey + 1;
  return kSuccess;
}

Status CompressionSequence::CompressFrame(const PixMap& source, const Rect* rect, u32 flags,
                                          void* data, u32* size, u8* similarity,
                                          const CodecCompletionRecord* completion) {
  CompletePendingFrame();
  FrameCompressor::Result result{};
  if (const Status status = Compress(source, rect, flags, data, 0, result)) return status;
  if (size) *size = result.size;
  if (similarity) *similarity = result.similarity;
  if (completion && completion->proc) {
    pendingCompletion = *completion;
    if (!completeLater) CompletePendingFrame();
  }
  return kSuccess;
}

void CompressionSequence::CompletePendingFrame() {
  // Emptied before the procedure runs, so a call from inside it back to this sequence finds
  // nothing to complete twice.
  const CodecCompletionRecord completion = std::exchange(pendingCompletion, {});
  if (!completion.proc) return;
  if (completeLater) {
    completion.proc(kSuccess, CodecCompletionRecord::kSourceDone, completion.refCon);
    completion.proc(kSuccess, CodecCompletionRecord::kDestinationDone, completion.refCon);
  } else {
    completion.proc(kSuccess, CodecCompletionRecord::kAllDone, completion.refCon);
  }
}

Status DecompressionSequence::Draw(std::span<const u8> data, const FrameTimeRecord*) {
  return decompressor.Decompress(data, MapOf(port), &sourceRect, destinationRect, mode, nullptr);
}
