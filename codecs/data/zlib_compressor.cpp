/*
 * Drives one zlib deflate stream, either through a whole buffer at once or in steps that the
 * caller feeds. Both ways share the z_stream, and progress_ records whether it must be reset
 * before its next use. Open has to succeed before either of them is called.
 */
#include "codecs/data/zlib_compressor.h"

namespace zlib {

namespace {

Status StatusOf(int zlibResult) {
  if (zlibResult == Z_OK || zlibResult == Z_STREAM_END) return kSuccess;
  return zlibResult == Z_MEM_ERROR ? kOutOfMemory : kBadParameter;
}

}  // namespace

Status Compressor::Open() { return StatusOf(deflateInit(&stream_, Z_DEFAULT_COMPRESSION)); }

// The first stream needs no reset.
Status Compressor::BeginStream(Progress next) {
  const bool used = progress_ != Progress::kNone;
  progress_ = next;
  return used ? StatusOf(deflateReset(&stream_)) : Status{kSuccess};
}

Status Compressor::Compress(std::span<const u8> source, std::span<u8> destination,
                            u32& compressedSize) {
  // Marked as spent before deflate runs, so that the next call resets the stream even after a
  // failure. Steps that were under way are dropped here.
  if (const Status status = BeginStream(Progress::kSpent)) return status;
  stream_.next_in = const_cast<u8*>(source.data());
  stream_.avail_in = static_cast<uInt>(source.size());
  stream_.next_out = destination.data();
  stream_.avail_out = static_cast<uInt>(destination.size());
  const int result = deflate(&stream_, Z_FINISH);
  // Under Z_FINISH, Z_OK means that output is still waiting; StatusOf would take it for success.
  if (result == Z_OK) return kBadParameter;  // the destination is full
  if (const Status status = StatusOf(result)) return status;
  compressedSize = static_cast<u32>(stream_.total_out);
  return kSuccess;
}

Status Compressor::CompressPartial(Buffers& buffers, bool finish, bool& done) {
  // Only a stream in steps goes on; after a whole buffer or a finished stream a new one begins.
  if (progress_ != Progress::kInSteps)
    if (const Status status = BeginStream(Progress::kInSteps)) return status;
  stream_.next_in = const_cast<u8*>(buffers.input);
  stream_.avail_in = buffers.inputSize;
  stream_.total_in = buffers.inputTotal;
  stream_.next_out = buffers.output;
  stream_.avail_out = buffers.outputSize;
  stream_.total_out = buffers.outputTotal;
  const int result = deflate(&stream_, finish ? Z_FINISH : Z_NO_FLUSH);
  // Handed back before the result is looked at, so the caller's record shows what was read and
  // written even when the step fails.
  buffers = {stream_.next_in,  stream_.avail_in,  static_cast<u32>(stream_.total_in),
             stream_.next_out, stream_.avail_out, static_cast<u32>(stream_.total_out)};
  // Z_BUF_ERROR only says that there was nothing to read or no room to write.
  if (result != Z_BUF_ERROR)
    if (const Status status = StatusOf(result)) return status;
  done = result == Z_STREAM_END;
  // The next step then resets the stream instead of adding to a finished one.
  if (done) progress_ = Progress::kSpent;
  return kSuccess;
}

}  // namespace zlib
