/*
 * Opens the file of an exporter for writing, either emptied and given its type or with its old
 * bytes kept. Both ways leave the data handler in handler_, through which the later writes go.
 */
#include "formats/output_file.h"

namespace formats {

Status OutputFile::Create(exporting::DataRef file, FourCC fileType) {
  constexpr FourCC kCreator = 'VWER';
  if (const Status status = exporting::OpenDataHandler(file, kDataWrite, handler_)) return status;
  const Instance handler = handler_.Get();
  if (const Status status = exporting::CreateEmptyFile(handler, kCreator)) return status;
  const ComponentResult typed = CallDataHandlerSetFileType(handler, fileType);
  // A handler that lacks the call merely leaves the file without a type; other errors end the
  // export.
  if (typed != kSuccess && !exporting::LacksSelector(typed)) return static_cast<Status>(typed);
  return static_cast<Status>(CallDataHandlerOpenForWrite(handler));
}

Status OutputFile::Open(exporting::DataRef file) {
  if (const Status status = exporting::OpenDataHandler(file, kDataWrite, handler_)) return status;
  return static_cast<Status>(CallDataHandlerOpenForWrite(handler_.Get()));
}

}  // namespace formats
