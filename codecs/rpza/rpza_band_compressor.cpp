/*
 * Compresses one band of a 16- or 32-bit picture into an 'rpza' frame, and keeps the frame's
 * running size and similarity in the caller's CompressedFrame from band to band. CompressBand puts
 * progress messages around the work; CompressRows feeds strips of block rows to the encoder and
 * gives each finished piece to FrameOutput, which counts and flushes it. The band flagged as first
 * resets the totals and writes a provisional header, a band that succeeds ends by rewriting it,
 * and the band flagged as last fills in the request's results. The bands of a frame therefore have
 * to come in order.
 */
#include "codecs/rpza/rpza_band_compressor.h"

#include <algorithm>

#include "codecs/codec_request.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "codecs/rpza/rpza_encoder.h"
#include "host/arithmetic.h"
#include "host/offscreens.h"

namespace rpza {
namespace {

// Without a procedure nothing stops the work; with one, a nonzero answer does.
Status Report(const CodecProgressRecord& progress, i16 message, Fixed done) {
  if (!progress.proc) return kSuccess;
  return progress.proc(message, done, progress.refCon) ? kStoppedByProgress : kSuccess;
}

// Where the frame goes. Without a flush procedure it grows in the request's buffer from band to
// band; with one, each piece is built at the buffer's start and taken from there.
class FrameOutput {
 public:
  // bandBytes is the most that the band can need, for requests that give no buffer size.
  FrameOutput(const FrameCompressRequest& request, u32& frameSize, std::size_t bandBytes)
      : flush_(request.flush),
        frameSize_(frameSize),
        buffer_(request.data, request.bufferSize > 0 ? request.bufferSize
                                                     : frameSize + kHeaderBytes + bandBytes) {}

  Status BeginFrame() {
    ByteWriter header = Next();
    // The size is still 0 here; EndBand puts in the real one.
    header.Big<u32>(0xE1000000);
    return Take(header);
  }

  ByteWriter Next() const {
    // The offset is held to the buffer's end because a subspan must not start behind it. The
    // writer then has no room, and Take reports that.
    return ByteWriter(
        buffer_.subspan(flush_.proc ? 0 : std::min<std::size_t>(frameSize_, buffer_.size())));
  }

  Status Take(const ByteWriter& piece) {
    if (!piece.Ok()) return kBufferTooSmall;
    frameSize_ += static_cast<u32>(piece.Position());
    return Flush(buffer_.data(), piece.Position());
  }

  // Rewrites the header, and has the receiver go on behind what it has of the frame.
  Status EndBand() {
    if (buffer_.size() < kHeaderBytes) return kBufferTooSmall;
    // Flushing no data moves the receiver: first back to offset 0 for the four header bytes, at
    // last to the frame's end. The header may overwrite the buffer's start, since Take has already
    // delivered the piece that lay there.
    if (const Status status = Flush(nullptr, 0)) return status;
    StoreFrameHeader(buffer_.first<kHeaderBytes>(), frameSize_);
    if (const Status status = Flush(buffer_.data(), kHeaderBytes)) return status;
    return Flush(nullptr, frameSize_);
  }

 private:
  Status Flush(u8* data, std::size_t count) const {
    if (!flush_.proc) return kSuccess;
    return flush_.proc(data, static_cast<i32>(count), flush_.refCon) ? kBufferTooSmall : kSuccess;
  }

  const CodecFlushRecord flush_;
  // Refers to the caller's total, so the count outlives this object, which is made anew for each
  // band.
  u32& frameSize_;
  const std::span<u8> buffer_;
};

Pixels PixelsOf(const PixMap& map) {
  const std::ptrdiff_t rowBytes = HostPixmapRowBytes(&map);
  return {static_cast<const u8*>(map.base) + map.bounds.top * rowBytes +
              map.bounds.left * map.pixelSize / 8,
          rowBytes};
}

// Keeps 255 for a band with all blocks skipped and 0 for one with none; the rest falls in 1 to
// 254. Of 100 blocks, 1 skipped gives 254 / 100 + 1 = 3, and 99 skipped give 252.
u8 Similarity(int skipped, int blocks) {
  if (skipped == blocks) return 255;
  return static_cast<u8>(skipped == 0 ? 0 : skipped * 254 / blocks + 1);
}

Status CompressRows(CompressedFrame& frame, const FrameCompressRequest& request) {
  const int pixelSize = request.source.pixelSize;
  if (pixelSize != 16 && pixelSize != 32) return kBadParameter;
  const int blocksAcross = WholeBlocks(DescriptionOf(request.description).width);
  const int blockRows = WholeBlocks(request.stopLine - request.startLine);
  const int rowBytes = blocksAcross * kLargestBlockBytes;
  // With a flush procedure a piece is one block row, so the buffer has to hold the largest: a
  // width of 10 makes 3 blocks, or 96 bytes.
  if (request.flush.proc && request.bufferSize < rowBytes) return kBufferTooSmall;

  // Who follows the work gets it one block row at a time, and then no block is skipped.
  const bool inSteps = request.progress.proc || request.flush.proc;
  Strip strip{PixelsOf(request.source), {}, 4 * blocksAcross, inSteps ? 4 : 4 * blockRows};
  if (!inSteps && request.temporalQuality != 0 && request.previous.base)
    strip.previous = PixelsOf(request.previous);

  const bool firstBand = request.conditionFlags & kFirstBand;
  // Has to come before the output is made, which takes its start and its size limit from the
  // frame's size.
  if (firstBand) frame = {};
  FrameOutput output(request, frame.size, static_cast<std::size_t>(rowBytes) * blockRows);
  if (firstBand)
    if (const Status status = output.BeginFrame()) return status;

  const auto encode = pixelSize == 16 ? EncodeBlocks16 : EncodeBlocks32;
  const SpatialLimits limits = SpatialThresholds(request.spatialQuality);
  const i16 changeLimit = TemporalThreshold(request.temporalQuality);
  int skipped = 0;
  for (int row = 0; row < blockRows; row += strip.rows / 4) {
    ByteWriter piece = output.Next();
    skipped += encode(strip, limits, changeLimit, piece);
    if (const Status status = output.Take(piece)) return status;
    if (const Status status = Report(request.progress, 1, HostFixedDivide(row, blockRows)))
      return status;
    // The previous picture needs no such step: it is set only when the whole band is encoded in
    // one pass.
    strip.source.first += strip.rows * strip.source.rowBytes;
  }
  if (strip.previous.first) {
    const u8 similarity = Similarity(skipped, blocksAcross * blockRows);
    frame.similarity = firstBand ? similarity : (frame.similarity + similarity) >> 1;
  }
  return output.EndBand();
}

}  // namespace

// The closing message is sent even when the opening one stopped the work or the rows failed, and a
// stop asked for there replaces the earlier status.
ComponentResult CompressBand(CompressedFrame& frame, FrameCompressRequest& request) {
  Status status = Report(request.progress, 0, 0);
  if (status == kSuccess) status = CompressRows(frame, request);
  if (request.conditionFlags & kLastBand) {
    request.similarity = frame.similarity << 16;
    frame.similarity = 0;
    DescriptionOf(request.description).dataSize = static_cast<i32>(frame.size);
  }
  const Status closing = Report(request.progress, 2, 0);
  return closing ? closing : status;
}

}  // namespace rpza
