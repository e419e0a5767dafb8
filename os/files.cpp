/*
 * Turns system errors into statuses; a used-up quota counts as a full disk.
 */
#include "os/files.h"

Status OpenFailure() {
  if (errno == ENOENT) return kFileNotFound;
  // Other write errors say nothing about opening.
  return WriteFailure() == kDiskFull ? kDiskFull : kCannotOpenFile;
}

Status WriteFailure(std::error_code error) {
#ifdef EDQUOT  // Windows has none
  if (error.value() == EDQUOT) return kDiskFull;
#endif
  if (error == std::errc::no_space_on_device) return kDiskFull;
  return error == std::errc::file_too_large ? kFileTooLarge : kWriteFailed;
}
