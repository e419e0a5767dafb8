#pragma once

#include <filesystem>
#include <vector>

#include "support/status.h"

// A new folder beside a file, in which others write under that file's name: they find no older file
// there, and can harm none. What was not moved out goes with the folder, also after an interrupt.
class StagingFolder {
 public:
  explicit StagingFolder(const std::filesystem::path& file);
  StagingFolder(const StagingFolder&) = delete;
  ~StagingFolder();

  std::filesystem::path File() const { return folder_ / file_.filename(); }

  // Moves all files beside the one that was named, and answers their new paths in order. They take
  // the place and the permissions of older ones. An interrupt or a protected older file moves none.
  std::vector<std::filesystem::path> MoveOut();

  // Why the folder could not be made, or a file not be moved.
  Status Error() const;

 private:
  const std::filesystem::path file_;
  std::filesystem::path folder_;
  std::error_code error_;
};
