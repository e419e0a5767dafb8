/*
 * Opens a resource file by its alias and makes the earlier current file current again when the
 * object ends.
 */
#pragma once

#include "host/files.h"
#include "host/owned_handle.h"
#include "host/resources.h"

namespace formats {

// The resources of a client's file, which are the current ones from Open until this ends.
class ClientResources {
 public:
  enum Permission : i8 { kRead = 1, kReadAndWrite = 3 };

  ClientResources() = default;
  ClientResources(const ClientResources&) = delete;
  ~ClientResources() {
    // Closing comes first: it can change which file is current, so the earlier one is set last.
    if (file_ != kNotOpen) HostAliasResourceFileClose(file_);
    HostUseResourceFile(before_);
  }

  // To be called once for each object, since a second file number would overwrite the first, which
  // is then never closed.
  Status Open(Handle alias, Permission permission) {
    return HostAliasResourceFileOpen(alias, permission, &file_, 0);
  }
  Status OpenToRead(const FileSpec* file) {
    OwnedHandle alias;
    const Status status = HostAliasFromSpec(file, alias.Out());
    return status ? status : Open(alias.Get(), kRead);
  }
  ResFile File() const { return file_; }

 private:
  static constexpr ResFile kNotOpen = -1;

  const ResFile before_ = HostCurrentResourceFile();
  ResFile file_ = kNotOpen;
};

}  // namespace formats
