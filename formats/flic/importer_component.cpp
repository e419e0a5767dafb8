/*
 * Answers the calls made to the importer component for FLIC files. Dispatch picks the method from
 * Selectors; Open makes the Importer record that later calls work on, and Close frees it.
 * FromDataRef leaves the work to Import, while the two validating methods read no more than the
 * file header and judge by that.
 */
#include "export/exporter_selectors.h"
#include "formats/flic/flic_file.h"
#include "formats/flic/flic_import.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// EatFLC: opens FLIC animations as movies, without a copy.
namespace flic {
namespace {

struct Importer {
  Instance self;
  exporting::ProgressClient progress;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Importer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Importer* importer, Instance) { return FreeInstanceRecord(importer); }

ComponentResult FromDataRef(Importer* importer, Handle dataRef, FourCC refType, Movie movie,
                            Track target, Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                            u32* resultFlags) {
  formats::ImportOutcome outcome;
  const Status status =
      Import({dataRef, refType}, {movie, target, time, flags}, importer->progress, outcome);
  // The outcome is told before the status is looked at, so the caller's results are filled in
  // after a failure too.
  outcome.Tell(usedTrack, addedDuration, resultFlags);
  return status;
}

// The answer is false until a whole header has been read and accepted. A file too short for one
// gives the error of the read; a long enough file of another kind gives kSuccess and false.
ComponentResult ValidateFile(Importer*, const FileSpec* file, Bool8* valid) {
  constexpr i8 kToRead = 1;
  if (!valid) return kBadParameter;
  *valid = false;
  i16 open = 0;
  if (const Status status = HostFileOpen(file, kToRead, &open)) return status;
  FileHeaderBytes bytes;
  u32 count = kFileHeaderBytes;
  const Status status = HostFileRead(open, &count, bytes.data());
  // Closing comes before the status is judged, so that a failed read leaves no file open.
  HostFileClose(open);
  *valid = status == kSuccess && ReadFileHeader(bytes);
  return status;
}

// Follows the same rules as ValidateFile but reads through a data handler, so the data need not be
// given as a file.
ComponentResult ValidateDataRef(Importer*, Handle dataRef, FourCC refType, Bool8* valid) {
  if (!valid) return kBadParameter;
  *valid = false;
  OwnedInstance handler;
  if (const Status status = exporting::OpenDataHandler({dataRef, refType}, kDataRead, handler))
    return status;
  CallDataHandlerSetReadHints(handler.Get(), 1, 30, 600, 0, INT32_MAX);
  if (const ComponentResult result = CallDataHandlerOpenForRead(handler.Get())) return result;
  FileHeaderBytes bytes;
  const ComponentResult result =
      CallDataHandlerRead(handler.Get(), bytes.data(), 0, kFileHeaderBytes, nullptr, nullptr);
  *valid = result == kSuccess && ReadFileHeader(bytes);
  return result;
}

ComponentResult GetMimeTypes(Importer* importer, Handle* types) {
  return types ? HostComponentLoadResource(importer->self, 'mime', -18576, types) : kBadParameter;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<formats::kImporterVersion>,
                  On<2, formats::ImportFile<Importer>>, On<8, exporting::SetProgressProc<Importer>>,
                  On<14, ValidateFile>, On<16, FromDataRef>, On<18, GetMimeTypes>,
                  On<24, ValidateDataRef>>;

}  // namespace
}  // namespace flic

EXPORTED ComponentResult EatFLCComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<flic::Selectors>(block, storage);
}
