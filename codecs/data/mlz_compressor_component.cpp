/*
 * Answers the host's data compressor calls for MLZ by handing whole buffers to the compressor in
 * the instance's record. Opening makes that record and closing frees it, so compressing has to
 * come between the two. The finder's tables live in the record and are started anew for each
 * source.
 */
#include "codecs/data/mlz_compressor.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"
#include "support/numbers.h"

// Compresses buffers to MLZ streams.

namespace {

struct MlzGlobals {
  Instance self;
  mlz::Compressor compressor;
};

constexpr Status kStreamLongerThanSource = -4;

ComponentResult MlzOpen(void*, Instance self) {
  return NewInstanceRecord<MlzGlobals>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult MlzClose(MlzGlobals* compressor, Instance) {
  return FreeInstanceRecord(compressor);
}

// 1000 bytes give 1132. The sum is formed in 64 bits, so a source near the 32-bit limit yields the
// largest u32 instead of wrapping round.
ComponentResult MlzGetMaxSize(MlzGlobals*, u32 sourceSize, u32* maximum) {
  *maximum = Saturate<u32>(i64{sourceSize} + 132);
  return kSuccess;
}

// A destination size of 0 says that the caller did not measure: a stream is never longer than its
// source.
ComponentResult MlzCompressHandler(MlzGlobals* compressor, const void* source, u32 sourceSize,
                                   void* destination, u32 destinationSize, u32* compressedSize,
                                   u32* extra) {
  const auto compressed = compressor->compressor.Compress(
      {static_cast<const u8*>(source), sourceSize},
      {static_cast<u8*>(destination), destinationSize == 0 ? sourceSize : destinationSize});
  // An empty source ends here too, as does a stream that is too long only for the destination.
  // Both outputs then keep their old values.
  if (!compressed) return kStreamLongerThanSource;
  *compressedSize = compressed->size;
  *extra = compressed->extra;
  return kSuccess;
}

using Selectors = SelectorTable<On<-1, MlzOpen>, On<-2, MlzClose>, CanDo, Version<0x00010013>,
                                On<2, MlzGetMaxSize>, On<3, MlzCompressHandler>>;

}  // namespace

EXPORTED ComponentResult MLZCompressorComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Selectors>(block, storage);
}
