/*
 * Writes each chunk data first: Append puts bytes behind a gap of eight, and EndChunk pads them,
 * fills the gap with code and size and adds an entry to the index in memory. Finish comes last,
 * once the open chunk is ended, and puts the index behind the chunks and the real headers at
 * offset 0, in the room that the constructor measured with zero sizes.
 */
#include "formats/avi/file_writer.h"

#include <array>
#include <utility>

#include "support/byte_writer.h"

namespace avi {
namespace {

void WriteChunkHeader(std::span<u8> to, FourCC code, u32 size) {
  ByteWriter header(to);
  header.Big(code);
  header.Little(size);
}

}  // namespace

FileWriter::FileWriter(WriteAt write, Streams streams)
    : write_(std::move(write)),
      streams_(streams),
      dataBegin_(static_cast<u32>(Headers(streams, 0, 0).size())),
      chunkBegin_(dataBegin_),
      index_(kChunkHeaderBytes) {}

Status FileWriter::Append(std::span<const u8> data) {
  constexpr u64 kLargestEvenSize = UINT32_MAX - 1;
  const u64 offset = u64{chunkBegin_} + kChunkHeaderBytes + chunkBytes_;
  // The index so far and the entry this chunk will need count too, so that Finish still fits. As
  // the limit is even, an odd chunk that passes has room for its padding byte.
  if (offset + data.size() + index_.size() + kIndexEntryBytes > kLargestEvenSize)
    return kFileTooLarge;
  chunkBytes_ += static_cast<u32>(data.size());
  return write_(static_cast<i64>(offset), data);
}

Status FileWriter::EndChunk(FourCC code, u32 flags) {
  constexpr u8 kPadding[] = {0};
  // Taken before the padding: 5 bytes are recorded as 5, though the next chunk begins 8 + 6 bytes
  // on.
  const u32 size = chunkBytes_;
  if (const Status status = Append({kPadding, size % 2})) return status;
  std::array<u8, kChunkHeaderBytes> header;
  WriteChunkHeader(header, code, size);
  if (const Status status = write_(chunkBegin_, header)) return status;

  index_.resize(index_.size() + kIndexEntryBytes);
  ByteWriter entry{std::span(index_).last(kIndexEntryBytes)};
  entry.Big(code);
  for (const u32 word : {flags, chunkBegin_, size}) entry.Little(word);
  chunkBegin_ += kChunkHeaderBytes + std::exchange(chunkBytes_, 0);
  return kSuccess;
}

Status FileWriter::AddChunk(FourCC code, u32 flags, std::span<const u8> data) {
  const Status status = Append(data);
  return status ? status : EndChunk(code, flags);
}

Status FileWriter::Finish() {
  const u32 indexBytes = static_cast<u32>(index_.size());
  WriteChunkHeader(index_, 'idx1', indexBytes - kChunkHeaderBytes);
  if (const Status status = write_(chunkBegin_, index_)) return status;
  return write_(0, Headers(streams_, chunkBegin_ - dataBegin_, indexBytes));
}

}  // namespace avi
