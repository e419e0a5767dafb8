#pragma once

#include "codecs/frame_output.h"
#include "codecs/progress.h"
#include "host/offscreens.h"

// What the shells of image compressors take from a band's request, and what they leave in it.

struct MapRows {
  const u8* first;
  std::ptrdiff_t rowBytes;
};

// A map's bounds say where its pixels begin behind the base.
inline MapRows RowsOf(const PixMap& map) {
  const std::ptrdiff_t rowBytes = HostPixmapRowBytes(&map);
  return {static_cast<const u8*>(map.base) + map.bounds.top * rowBytes +
              map.bounds.left * map.pixelSize / 8,
          rowBytes};
}

// A caller who gives no buffer size promises room for the largest frame.
inline std::span<u8> BufferOf(const FrameCompressRequest& request, std::size_t largestFrame) {
  if (request.bufferSize == 0) return {request.data, largestFrame};
  return {request.data, static_cast<std::size_t>(std::max(request.bufferSize, 0))};
}

// A flush procedure's buffer is never taken on trust: a size of 0 is too small there.
inline bool FlushBufferIsBelow(const FrameCompressRequest& request, i64 bytesNeeded) {
  return request.flush.proc && request.bufferSize < bytesNeeded;
}

inline DataFlusher FlusherOf(const FrameCompressRequest& request) {
  return {request.flush.proc, request.flush.refCon};
}

inline Progress ProgressOf(const FrameCompressRequest& request) {
  return {request.progress.proc, request.progress.refCon};
}

// Selector 1 of a compressor that does not say how long it takes.
inline ComponentResult ZeroCompressionTime(void*, PixMapHandle, const Rect*, i16, u32*, u32*,
                                           u32* time) {
  if (time) *time = 0;
  return kSuccess;
}

// What the host reads after a frame. Similarity to the frame before: 0 a key frame, up to 255
// nothing changed.
inline void ReportWholeFrame(FrameCompressRequest& request, u32 frameSize, u8 similarity = 0) {
  DescriptionOf(request.description).dataSize = static_cast<i32>(frameSize);
  request.similarity = similarity << 16;
}

// For codecs that tell it with a frame's last band alone.
inline void ReportFrame(FrameCompressRequest& request, u32 frameSize, u8 similarity = 0) {
  if (request.conditionFlags & FrameCompressRequest::kLastBand)
    ReportWholeFrame(request, frameSize, similarity);
}
