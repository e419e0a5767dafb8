#include "tool/staging_folder.h"

#include <algorithm>
#include <random>
#include <string>

#include "os/files.h"
#include "tool/interrupts.h"

namespace fs = std::filesystem;

namespace {

// A link stays, and the file that it leads to is replaced.
fs::path WithoutLink(const fs::path& file) {
  std::error_code error;
  const fs::path target = is_symlink(file, error) ? canonical(file, error) : file;
  return error ? file : target;
}

}  // namespace

StagingFolder::StagingFolder(const fs::path& file) : file_(WithoutLink(file)) {
  DeferInterrupts();
  for (std::random_device random; folder_.empty() && !error_;) {
    const fs::path folder =
        file_.parent_path() / PathOf(std::to_string(random()).append(".lumetra-part"));
    if (fs::create_directory(folder, error_)) folder_ = folder;
  }
}

StagingFolder::~StagingFolder() {
  if (std::error_code ignored; !folder_.empty()) fs::remove_all(folder_, ignored);
}

bool StagingFolder::MoveOut(std::vector<fs::path>& moved) {
  if (Interrupted()) error_ = std::make_error_code(std::errc::operation_canceled);
  if (error_) return false;
  std::vector<fs::path> files(fs::directory_iterator(folder_, error_), {});
  std::ranges::sort(files);
  for (const fs::path& file : files) {
    fs::rename(file, moved.emplace_back(file_.parent_path() / file.filename()), error_);
    if (error_) break;
  }
  return !error_;
}

Status StagingFolder::Error() const {
  if (!error_) return kSuccess;
  return error_ == std::errc::operation_canceled          ? kCancelled
         : error_ == std::errc::no_space_on_device        ? kDiskFull
         : error_ == std::errc::no_such_file_or_directory ? kFileNotFound
                                                          : kCannotOpenFile;
}
