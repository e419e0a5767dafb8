/*
 * Makes a movie's file through a data handler and deletes it again unless it is kept. The calls
 * build on each other: Name opens the handler, Create makes the file and the appender, the header
 * and samples go through that appender, and Store adds the movie and closes the file for writing.
 * A temporary file takes the same path, except that Name puts its reference in place of the
 * destination's.
 */
#include "export/movie/movie_file.h"

#include <algorithm>
#include <array>

#include "host/component_calls.h"
#include "host/movie_file_header.h"

namespace exporting {
namespace {

bool CanWriteTemporaryFile(Instance handler) {
  constexpr i16 kSetWriteMode = 71, kCreateFile = 25, kGetDataRef = 69, kDeleteFile = 73;
  // All four calls are needed. A negative answer is an error code, so only one above 0 counts as
  // yes.
  return std::ranges::all_of(
      std::array{kSetWriteMode, kCreateFile, kGetDataRef, kDeleteFile},
      [&](i16 selector) { return CallComponentCanDo(handler, selector) > 0; });
}

}  // namespace

MovieFile::~MovieFile() {
  // Not set if Create never made the file or if Keep was called; then there is nothing to take
  // back.
  if (!made_) return;
  CallDataHandlerCloseForRead(Handler());
  CallDataHandlerCloseForWrite(Handler());
  CallDataHandlerDeleteFile(Handler());
}

Status MovieFile::Name(DataRef destination, bool temporary) {
  reference_ = destination;
  if (const Status status =
          OpenDataHandler(destination, temporary ? kDataRead | kDataWrite : kDataWrite, handler_))
    return status;
  if (!temporary) return kSuccess;
  if (!CanWriteTemporaryFile(Handler())) return kNoHandler;
  if (const Status status = CallDataHandlerSetWriteMode(Handler(), kWriteToTemporaryFile))
    return status;
  if (const Status status = CallDataHandlerGetDataRef(Handler(), temporary_.Out())) return status;
  // Only the handle changes, the type stays the destination's. The handle belongs to this object,
  // so Reference() must not be used after it is gone.
  reference_.handle = temporary_.Get();
  return kSuccess;
}

Status MovieFile::Create(FourCC fileType) {
  if (const Status status = CreateEmptyFile(Handler(), 0)) return status;
  // Set as soon as the file exists, so that a failure in any later step still has it deleted.
  made_ = true;

  if (fileType != 0) CallDataHandlerSetFileType(Handler(), fileType);
  if (const Status status = CallDataHandlerOpenForWrite(Handler())) return status;
  i64 size = 0;
  if (const Status status = GetFileSize(Handler(), size)) return status;
  // Samples and WriteHeader use the appender without a check, so they may be called only after
  // Create has succeeded.
  appender_.emplace(Handler(), size);
  return kSuccess;
}

Status MovieFile::WriteHeader() { return appender_->Append(kMovieFileHeader); }

void MovieFile::ReserveSpace(i64 bytes) const {
  u32 volume = 0;
  // The result is not looked at: if the handler does not answer, the flags stay 0 and no space is
  // reserved.
  CallComponentGetProperty(Handler(), 'dhlr', 'volf', sizeof volume, &volume, nullptr);
  if (volume & kVolumeReservesSpace) CallDataHandlerReserveSpace64(Handler(), &bytes, 0, 0);
}

Status MovieFile::Store(Movie movie) {
  ComponentResult stored = CallDataHandlerStoreMovie(Handler(), movie, 0);
  // The host steps in only where the handler lacks the call. Any other error is returned as it is,
  // and the file is then closed by the destructor.
  if (LacksSelector(stored)) stored = HostMovieStoreViaHandler(movie, Handler());
  return static_cast<Status>(stored != kSuccess ? stored : CallDataHandlerCloseForWrite(Handler()));
}

}  // namespace exporting
