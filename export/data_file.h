#pragma once

#include <optional>
#include <span>

#include "host/data_handler_calls.h"
#include "host/owned_instance.h"

// Files behind data references, as exporters write them.
namespace exporting {

struct DataRef {
  Handle handle;
  FourCC type;
};

// Opens a data handler and names the file to it. Access is a set of DataAccessFlag.
Status OpenDataHandler(DataRef file, u32 access, OwnedInstance& handler);

// Whether a handler answered that it lacks the selector. Some tell it in 16 bits only.
constexpr bool LacksSelector(ComponentResult result) { return (result & 0xFFFF) == 0x8002; }

// Makes the file that the handler names, in the place of an older one.
Status CreateEmptyFile(Instance handler, FourCC creator);

// These three use 64-bit offsets where the handler has them.
Status ReadDataAtOffset(Instance handler, std::span<u8> data, i64 offset);
Status WriteDataAtOffset(Instance handler, std::span<const u8> data, i64 offset);
Status GetFileSize(Instance handler, i64& size);

// The size of a file that is not open; none when it is not there.
std::optional<i64> StoredSize(DataRef file);

// Writes to the end of a file that is open.
class FileAppender {
 public:
  FileAppender(Instance handler, i64 end) : handler_(handler), end_(end) {}

  i64 End() const { return end_; }

  Status Append(std::span<const u8> data) {
    const Status status = WriteDataAtOffset(handler_, data, end_);
    end_ += static_cast<i64>(data.size());
    return status;
  }

 private:
  Instance handler_;
  i64 end_;
};

}  // namespace exporting
