#include "formats/output_file.h"

namespace formats {

Status OutputFile::Create(exporting::DataRef file, FourCC fileType) {
  constexpr FourCC kCreator = 'VWER';
  if (const Status status = exporting::OpenDataHandler(file, kDataWrite, handler_)) return status;
  const Instance handler = handler_.Get();
  if (const Status status = exporting::CreateEmptyFile(handler, kCreator)) return status;
  if (const Status status = CallDataHandlerSetFileType(handler, fileType)) return status;
  return static_cast<Status>(CallDataHandlerOpenForWrite(handler));
}

}  // namespace formats
