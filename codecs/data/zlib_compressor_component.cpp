/*
 * Answers the host's data compressor calls for zlib, for whole buffers and for streams in steps.
 * Each instance's record holds one zlib stream, which both kinds of call share, so a whole buffer
 * compressed between two steps ends the stream in steps. Opening must come first, since it also
 * sets up zlib's state.
 */
#include "codecs/data/zlib_compressor.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"
#include "support/numbers.h"

// Compresses buffers and streams of bytes to zlib streams.

namespace {

struct ZlibCompressorGlobals {
  Instance self;
  zlib::Compressor stream;
};

ComponentResult ZlibOpen(void*, Instance self) {
  ZlibCompressorGlobals* compressor = NewInstanceRecord<ZlibCompressorGlobals>(self);
  // Opening fails either for want of a record or with the status of zlib's own setup.
  return compressor ? compressor->stream.Open() : Status{kOutOfMemory};
}
ComponentResult ZlibClose(ZlibCompressorGlobals* compressor, Instance) {
  return FreeInstanceRecord(compressor);
}

// 1000 bytes give 1000 + 10 + 16 = 1026, and none give 16. The 64-bit sum is held at the largest
// u32 for sources near the limit.
ComponentResult ZlibGetMaxSize(ZlibCompressorGlobals*, u32 sourceSize, u32* maximum) {
  *maximum = Saturate<u32>(i64{sourceSize} + sourceSize / 100 + 16);
  return kSuccess;
}

ComponentResult ZlibCompress(ZlibCompressorGlobals* compressor, const void* source, u32 sourceSize,
                             void* destination, u32 destinationSize, u32* compressedSize,
                             u32* extra) {
  // On failure neither the compressed size nor extra is written.
  if (const Status status = compressor->stream.Compress(
          {static_cast<const u8*>(source), sourceSize},
          {static_cast<u8*>(destination), destinationSize}, *compressedSize))
    return status;
  *extra = 0;
  return kSuccess;
}

ComponentResult ZlibCompressPartial(ZlibCompressorGlobals* compressor, const u8** nextInput,
                                    u32* inputSize, u32* inputTotal, u8** nextOutput,
                                    u32* outputSize, u32* outputTotal, Bool8 finish, Bool8* done) {
  // Works on copies of the caller's six values, which are stored back after the step whatever its
  // status.
  zlib::Compressor::Buffers buffers{*nextInput,  *inputSize,  *inputTotal,
                                    *nextOutput, *outputSize, *outputTotal};
  bool complete = false;
  const Status status = compressor->stream.CompressPartial(buffers, finish != 0, complete);
  *nextInput = buffers.input;
  *inputSize = buffers.inputSize;
  *inputTotal = buffers.inputTotal;
  *nextOutput = buffers.output;
  *outputSize = buffers.outputSize;
  *outputTotal = buffers.outputTotal;
  // After a failed step the caller's flag keeps its old value. After a good one it is 1 only when
  // the stream is complete, which a step with finish set may not reach if the output runs full.
  if (status == kSuccess) *done = complete;
  return status;
}

using Selectors =
    SelectorTable<On<-1, ZlibOpen>, On<-2, ZlibClose>, CanDo, Version<0x00010013>,
                  On<2, ZlibGetMaxSize>, On<3, ZlibCompress>, On<7, ZlibCompressPartial>>;

}  // namespace

EXPORTED ComponentResult zlibCompressorComponentDispatch(ComponentParamBlock* block,
                                                         void* storage) {
  return Dispatch<Selectors>(block, storage);
}
