#include "tool/staging_folder.h"

#include <algorithm>
#include <fstream>
#include <random>
#include <string>

#include "os/files.h"
#include "tool/interrupts.h"

namespace fs = std::filesystem;

namespace {

// A link stays, and the file that it leads to is replaced, or made.
fs::path WithoutLink(fs::path file) {
  constexpr int kMostLinks = 40;  // more lead in a circle
  std::error_code error;
  for (int links = 0; links < kMostLinks && is_symlink(file, error); ++links)
    file = file.parent_path() / read_symlink(file, error);
  return file;
}

// Moving a file over one that must not be written would succeed. To open that tells, and leaves it
// as it is.
bool IsProtected(const fs::path& file) {
  std::error_code missing;
  return is_regular_file(file, missing) && !std::ofstream(file, std::ios::app);
}

void KeepPermissions(const fs::path& older, const fs::path& file) {
  std::error_code ignored;
  const fs::file_status status = fs::status(older, ignored);
  if (is_regular_file(status)) permissions(file, status.permissions() & fs::perms::all, ignored);
}

}  // namespace

StagingFolder::StagingFolder(const fs::path& file) : file_(WithoutLink(file)) {
  DeferInterrupts();
  if (IsProtected(file_)) error_ = std::make_error_code(std::errc::permission_denied);
  for (std::random_device random; folder_.empty() && !error_;) {
    const fs::path folder =
        file_.parent_path() / PathOf(std::to_string(random()).append(".lumetra-part"));
    if (fs::create_directory(folder, error_)) folder_ = folder;
  }
}

StagingFolder::~StagingFolder() {
  if (std::error_code ignored; !folder_.empty()) fs::remove_all(folder_, ignored);
}

std::vector<fs::path> StagingFolder::MoveOut() {
  if (Interrupted()) error_ = std::make_error_code(std::errc::operation_canceled);
  if (error_) return {};
  std::vector<fs::path> places;
  for (const fs::directory_entry& file : fs::directory_iterator(folder_, error_))
    places.push_back(file_.parent_path() / file.path().filename());
  std::ranges::sort(places);
  if (std::ranges::any_of(places, IsProtected))
    error_ = std::make_error_code(std::errc::permission_denied);
  for (const fs::path& place : places) {
    if (error_) break;
    const fs::path file = folder_ / place.filename();
    KeepPermissions(place, file);
    fs::rename(file, place, error_);
  }
  return places;
}

Status StagingFolder::Error() const {
  if (!error_) return kSuccess;
  return error_ == std::errc::operation_canceled          ? kCancelled
         : error_ == std::errc::no_space_on_device        ? kDiskFull
         : error_ == std::errc::no_such_file_or_directory ? kFileNotFound
                                                          : kCannotOpenFile;
}
