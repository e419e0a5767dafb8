#pragma once

#include <filesystem>
#include <vector>

#include "support/status.h"

// A new folder beside a file, in which others write under that file's name: they find no older file
// there, and can harm none. What was not moved out goes with the folder, also after an interrupt.
class StagingFolder {
 public:
  // The images of a series get a number each. They are written under a short name, since that
  // exporter cuts long ones, which would then be those of another series.
  enum Content { kOneFile, kSeries };

  explicit StagingFolder(const std::filesystem::path& file, Content content = kOneFile);
  StagingFolder(const StagingFolder&) = delete;
  ~StagingFolder();

  std::filesystem::path File() const { return folder_ / name_; }

  // Moves all files beside the one that was named, and answers their new paths in order. They take
  // the place and the permissions of older ones. An interrupt, a protected older file or a name
  // that is too long moves none.
  std::vector<std::filesystem::path> MoveOut();

  // Why the folder could not be made, or a file not be moved.
  Status Error() const;

 private:
  std::filesystem::path PlaceOf(const std::filesystem::path& written) const;

  const std::filesystem::path file_, name_;  // the name is that in the folder
  std::filesystem::path folder_;
  std::error_code error_;
};
