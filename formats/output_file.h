#pragma once

#include "export/data_file.h"

namespace formats {

// The file that an exporter writes. After a failure it stays as far as it got.
class OutputFile {
 public:
  // Replaces an older file by an empty one: call it when there is something to write.
  Status Create(exporting::DataRef file, FourCC fileType);
  // Keeps what an older file holds.
  Status Open(exporting::DataRef file);

  Instance Handler() const { return handler_.Get(); }

  Status WriteAt(i64 offset, std::span<const u8> data) {
    return exporting::WriteDataAtOffset(handler_.Get(), data, offset);
  }

  // A handler may hold data back: only this tells that all were written.
  Status Close() { return static_cast<Status>(CallDataHandlerCloseForWrite(handler_.Get())); }
  // The same, with more to come.
  Status Settle() {
    const Status status = Close();
    return status ? status : static_cast<Status>(CallDataHandlerOpenForWrite(handler_.Get()));
  }

 private:
  OwnedInstance handler_;
};

// An output file that its first write creates or, without any, Close. So an exporter that fails
// before it has something to write costs no older file.
class LateOutputFile {
 public:
  LateOutputFile(exporting::DataRef file, FourCC fileType) : destination_(file), type_(fileType) {}

  Status WriteAt(i64 offset, std::span<const u8> data) {
    const Status status = EnsureCreated();
    return status ? status : file_.WriteAt(offset, data);
  }

  Status Close() {
    const Status status = EnsureCreated();
    return status ? status : file_.Close();
  }

 private:
  Status EnsureCreated() {
    return file_.Handler() ? kSuccess : file_.Create(destination_, type_);
  }

  const exporting::DataRef destination_;
  const FourCC type_;
  OutputFile file_;
};

}  // namespace formats
