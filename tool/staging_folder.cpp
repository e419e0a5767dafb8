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

// Why no file may be moved to this place. Over one that must not be written the move would succeed;
// to open that tells, and leaves it as it is.
std::error_code ObstacleAt(const fs::path& place) {
  std::error_code error;
  const fs::file_status status = fs::status(place, error);
  if (error == std::errc::filename_too_long) return error;
  const bool isFree =
      !exists(status) || (is_regular_file(status) && std::ofstream(place, std::ios::app));
  return isFree ? std::error_code() : std::make_error_code(std::errc::permission_denied);
}

void KeepPermissions(const fs::path& older, const fs::path& file) {
  std::error_code ignored;
  const fs::file_status status = fs::status(older, ignored);
  if (is_regular_file(status)) permissions(file, status.permissions() & fs::perms::all, ignored);
}

}  // namespace

StagingFolder::StagingFolder(const fs::path& file, Content content)
    : file_(WithoutLink(file)),
      name_(content == kSeries ? fs::path("image").replace_extension(file_.extension())
                               : file_.filename()) {
  DeferInterrupts();
  // A pipe or a device would be lost. A folder is not in the way of images with a number.
  if (std::error_code missing; is_other(file, missing))
    error_ = std::make_error_code(std::errc::invalid_seek);
  else if (content == kOneFile || !is_directory(file_, missing))
    error_ = ObstacleAt(file_);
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
  std::vector<fs::path> files(fs::directory_iterator(folder_, error_), {}), places;
  std::ranges::sort(files);
  for (const fs::path& file : files) {
    places.push_back(PlaceOf(file));
    if (!error_) error_ = ObstacleAt(places.back());
  }
  for (std::size_t i = 0; i < files.size() && !error_; ++i) {
    KeepPermissions(places[i], files[i]);
    fs::rename(files[i], places[i], error_);
  }
  return places;
}

// Beside the file that was named, with its stem in place of a short one.
fs::path StagingFolder::PlaceOf(const fs::path& written) const {
  fs::path::string_type name = written.filename().native();
  const fs::path::string_type stem = name_.stem().native();
  if (name.starts_with(stem)) name.replace(0, stem.size(), file_.stem().native());
  return file_.parent_path() / name;
}

Status StagingFolder::Error() const {
  if (!error_) return kSuccess;
  return error_ == std::errc::operation_canceled          ? kCancelled
         : WriteFailure(error_) == kDiskFull              ? kDiskFull
         : error_ == std::errc::no_such_file_or_directory ? kFileNotFound
         : error_ == std::errc::filename_too_long         ? kPathTooLong
         : error_ == std::errc::invalid_seek              ? kNoHandler
                                                          : kCannotOpenFile;
}
