/*
 * Walks a FLIC file from chunk to chunk and notes where its frames lie, how long they last and
 * which of them stand alone. The first frame is found by the header's offset or by a search; then
 * each size leads to the next frame, and the sub-chunks are inspected on the way. Offsets are kept
 * in 64 bits, so that a huge size leads past the end of the file instead of back into it.
 */
#include "formats/flic/flic_index.h"

#include <algorithm>
#include <utility>

#include "support/byte_reader.h"

namespace flic {
namespace {

// How frames, their sub-chunks and the other chunks of a file begin.
struct ChunkStart {
  u32 size;
  u16 type;
  u16 subChunks;  // of a frame
};

template <u32 HeaderBytes>
Status ReadChunkStart(const InputFile& file, u64 offset, ChunkStart& start) {
  std::array<u8, HeaderBytes> bytes;
  if (const Status status = file.Read(offset, bytes)) return status;
  ByteReader reader(bytes);
  // Braces evaluate the reads from left to right, as the bytes lie.
  start = {reader.Little<u32>(), reader.Little<u16>(), reader.Little<u16>()};
  return kSuccess;
}

// An offset inside the file header counts as none, and the search starts at 128: a chunk of 8
// bytes there puts the first frame at 136. An offset from the header is not checked here;
// IndexFrames tests what it finds there.
Status FindFirstFrame(const InputFile& file, const FileHeader& header, u64& offset) {
  offset = header.firstFrame;
  if (offset >= kFileHeaderBytes) return kSuccess;
  ChunkStart chunk;
  for (offset = kFileHeaderBytes;; offset += chunk.size) {
    if (const Status status = ReadChunkStart<kFrameHeaderBytes>(file, offset, chunk)) return status;
    if (chunk.type == kFrameMagic) return kSuccess;
    // The search would stand still at a chunk of size 0.
    if (chunk.size == 0) return kEndOfData;
  }
}

Status ReadPalette(const InputFile& file, u64 offset, const ChunkStart& chunk, Index& index,
                   bool& namesAll) {
  // No more can count than the number of packets, and one packet for each colour.
  std::array<u8, 2 + 256 * (2 + 3)> bytes;
  // The caller has made sure that the chunk is no smaller than its header, so the difference does
  // not wrap.
  const std::span<u8> colours =
      std::span(bytes).first(std::min<std::size_t>(bytes.size(), chunk.size - kChunkHeaderBytes));
  if (const Status status = file.Read(offset + kChunkHeaderBytes, colours)) return status;
  Frame frame{};
  frame.palette = static_cast<ChunkType>(chunk.type);
  frame.colours = colours;
  if (!index.palette) index.palette.emplace();
  // Each frame changes the same palette, which thus ends up as it is after the last one.
  namesAll = UpdatePalette(frame, *index.palette) == index.palette->size();
  return kSuccess;
}

// Of each kind, image and palette, only the first sub-chunk counts.
Status InspectFrame(const InputFile& file, IndexedFrame& frame, Index& index) {
  const u64 end = u64{frame.offset} + frame.size;
  u16 image = kNone;
  bool hasPalette = false, namesAllColours = false;
  ChunkStart chunk;
  for (u64 at = frame.offset + kFrameHeaderBytes;
       at + kChunkHeaderBytes <= end && (image == kNone || !hasPalette); at += chunk.size) {
    if (const Status status = ReadChunkStart<kChunkHeaderBytes>(file, at, chunk)) return status;
    // Too small a size could stop the walk from advancing, and too large a one would leave the
    // frame. Either ends the inspection but not the import; the frame counts with what was found
    // so far.
    if (chunk.size < kChunkHeaderBytes || at + chunk.size > end) break;
    if (IsImage(chunk.type) && image == kNone) image = chunk.type;
    if (IsPalette(chunk.type) && !std::exchange(hasPalette, true))
      if (const Status status = ReadPalette(file, at, chunk, index, namesAllColours)) return status;
  }
  frame.isKey = IsWholeImage(image) && namesAllColours;
  return kSuccess;
}

}  // namespace

Status IndexFrames(const InputFile& file, const FileHeader& header, const IndexProgress& progress,
                   Index& index) {
  index = {};
  if (header.frames == 0) return kSuccess;
  // For example, two frames of 0x40000000 make 2^31, one more than fits.
  if (u64{header.FrameDuration()} * header.frames > INT32_MAX) return kBadParameter;
  u64 offset = 0;
  if (const Status status = FindFirstFrame(file, header, offset)) return status;

  u32 unspent = 0;  // time that no frame has taken yet
  ChunkStart chunk;
  for (int number = 0; number < header.frames; ++number, offset += chunk.size) {
    if (const Status status = ReadChunkStart<kFrameHeaderBytes>(file, offset, chunk)) return status;
    if (chunk.type != kFrameMagic || chunk.size < kFrameHeaderBytes) return kBadParameter;
    if (chunk.subChunks > 0) {
      const u32 start = static_cast<u32>(offset);
      // A last frame that was cut off keeps the bytes that are there. If more frames should
      // follow, reading the next header fails.
      index.frames.push_back({start, std::min(chunk.size, file.size - start), 0, false});
      if (const Status status = InspectFrame(file, index.frames.back(), index)) return status;
    }
    // Time of empty frames goes to the frame before them, or to the first real one if none came
    // yet. At 40 each, two empty frames, two real ones and an empty one give 120 and 80.
    unspent += header.FrameDuration();
    if (!index.frames.empty()) index.frames.back().duration += std::exchange(unspent, 0);
    if (const Status status = progress(number)) return status;
  }
  return kSuccess;
}

}  // namespace flic
