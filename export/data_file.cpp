/*
 * Reaches a file through its data handler, with the newer call first and the older one where that
 * does not succeed or is not there. OpenDataHandler comes before the others, as it also names the
 * file to the handler.
 */
#include "export/data_file.h"

#include <utility>

namespace exporting {
namespace {

// No bytes count as done without a call. Otherwise a failure of the wide call, whatever it was,
// leads to the narrow one if the offset fits 32 bits.
Status Transfer(const auto& wideCall, const auto& narrowCall, Instance handler, auto data,
                i64 offset) {
  if (data.empty()) return kSuccess;
  const u32 size = static_cast<u32>(data.size());
  const ComponentResult wide = wideCall(handler, data.data(), &offset, size, nullptr, nullptr);
  if (wide == kSuccess) return kSuccess;
  // From 0x100000000 on the narrow call would get a cut offset and hit the wrong place. The wide
  // call's own error is kept unless it merely lacked the selector.
  if (!std::in_range<u32>(offset))
    return LacksSelector(wide) ? kFileOffsetTooLarge : static_cast<Status>(wide);
  return static_cast<Status>(
      narrowCall(handler, data.data(), static_cast<u32>(offset), size, nullptr, nullptr));
}

}  // namespace

Status OpenDataHandler(DataRef file, u32 access, OwnedInstance& handler) {
  const Component component = HostDataHandlerFind(file.handle, file.type, access);
  if (const Status status = HostComponentOpenInstanceOut(component, handler.Out())) return status;
  return static_cast<Status>(CallDataHandlerSetDataRef(handler.Get(), file.handle));
}

Status CreateEmptyFile(Instance handler, FourCC creator) {
  const ComponentResult result =
      CallDataHandlerCreateFileWithFlags(handler, creator, false, kReplaceFile);
  return static_cast<Status>(
      LacksSelector(result) ? CallDataHandlerCreateFile(handler, creator, false) : result);
}

Status ReadDataAtOffset(Instance handler, std::span<u8> data, i64 offset) {
  return Transfer(CallDataHandlerRead64, CallDataHandlerRead, handler, data, offset);
}

Status WriteDataAtOffset(Instance handler, std::span<const u8> data, i64 offset) {
  return Transfer(CallDataHandlerWrite64, CallDataHandlerWrite, handler, data, offset);
}

Status GetFileSize(Instance handler, i64& size) {
  if (CallDataHandlerGetFileSize64(handler, &size) == kSuccess) return kSuccess;
  u32 narrow = 0;
  const ComponentResult result = CallDataHandlerGetFileSize(handler, &narrow);
  size = narrow;
  return static_cast<Status>(result);
}

// The handler is opened just for this question and goes with the scope.
std::optional<i64> StoredSize(DataRef file) {
  OwnedInstance handler;
  i64 size = 0;
  if (OpenDataHandler(file, kDataRead, handler) != kSuccess ||
      CallDataHandlerOpenForRead(handler.Get()) != kSuccess ||
      GetFileSize(handler.Get(), size) != kSuccess)
    return std::nullopt;
  return size;
}

}  // namespace exporting
